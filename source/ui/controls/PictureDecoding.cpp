/*
 * Turns the bytes of a picture file into a JUCE image held in plain memory. DecodePicture looks at
 * the first byte and hands the block to the PNG, JPEG or GIF reader. Each reader learns the size
 * and has it checked against mostPixels before it fills an image from MakeImage. Failure travels
 * differently in each, as a return code for PNG, a long jump for JPEG and an exception for GIF,
 * but ends in a null image. The readers work directly on the caller's bytes, which must stay in
 * place until the call returns.
 */
#include "ui/controls/PictureDecoding.h"

#include <array>
#include <csetjmp>
#include <jpeglib.h>
#include <optional>
#include <png.h>

// The two libraries are called directly. JUCE's own loaders carry on after the libraries' fatal errors, so that a file
// that is cut short ends the host; its GIF loader writes beyond its tables, so that format is read here.

namespace
{
// A picture of 8192 by 8192 just passes. The limit keeps a small file that claims a huge size from
// taking gigabytes.
constexpr juce::uint64 mostPixels = 64 << 20;

/** Null for an absurd size. Pixels lie in memory as blue, green, red and perhaps alpha. */
juce::Image MakeImage (bool hasAlpha, juce::uint64 width, juce::uint64 height)
{
    // The sides are 64 bits wide, so the product of two 32-bit sides cannot wrap round and slip
    // under the limit.
    if (width * height == 0 || width * height > mostPixels)
        return {};
    // The memory is not cleared, so a decoder must write every pixel or drop the image.
    return { hasAlpha ? juce::Image::ARGB : juce::Image::RGB, int (width), int (height), false,
             juce::SoftwareImageType() };
}

// libpng delivers colours independent of alpha, while JUCE blends colours already multiplied by
// it: 200 at alpha 128 becomes about 100. A second run on the same pixels would darken them again.
void Premultiply (const juce::Image::BitmapData& pixels)
{
    for (int y = 0; y < pixels.height; ++y)
        for (int x = 0; x < pixels.width; ++x)
            reinterpret_cast<juce::PixelARGB*> (pixels.getPixelPointer (x, y))->premultiply();
}

juce::Image DecodePng (const juce::MemoryBlock& bytes)
{
    png_image png {};
    png.version = PNG_IMAGE_VERSION;
    // Set up before the first library call, so that each way out frees what libpng holds.
    const juce::ScopeGuard release { [&] { png_image_free (&png); } };
    if (! png_image_begin_read_from_memory (&png, bytes.getData(), bytes.getSize()))
        return {};

    // Read before the format is overwritten below: until then it tells what the file has,
    // afterwards what is wanted.
    const auto hasAlpha = (png.format & PNG_FORMAT_FLAG_ALPHA) != 0;
    auto image = MakeImage (hasAlpha, png.width, png.height);
    if (image.isNull())
        return {};

    const juce::Image::BitmapData pixels (image, juce::Image::BitmapData::writeOnly);
    png.format = hasAlpha ? PNG_FORMAT_BGRA : PNG_FORMAT_BGR;
    // Without this flag, 16-bit files that name no gamma count as linear and come out too light.
    png.flags |= PNG_IMAGE_FLAG_16BIT_sRGB;
    if (! png_image_finish_read (&png, nullptr, pixels.data, pixels.lineStride, nullptr))
        return {};

    if (hasAlpha)
        Premultiply (pixels);
    return image;
}

class JpegDecoder
{
public:
    JpegDecoder()
    {
        // The error handlers and the way back to this object must be in place before
        // jpeg_create_decompress, which may already fail. That call clears the structure but keeps
        // these two fields.
        jpeg.err = jpeg_std_error (&errors);
        jpeg.client_data = this;
        errors.error_exit = GiveUp;
        // libjpeg itself goes on after a warning, for instance when the data ends early, and would
        // deliver a partly made-up picture. Negative levels are warnings; the others are mere
        // traces and are dropped.
        errors.emit_message = [] (j_common_ptr common, int level)
        {
            if (level < 0) // a warning: the data is damaged
                GiveUp (common);
        };
    }

    ~JpegDecoder() { jpeg_destroy_decompress (&jpeg); }

    /** Errors jump back here, so nothing below may have a destructor to run. */
    juce::Image Decode (const juce::MemoryBlock& bytes)
    {
        // Must come before any library call, as GiveUp jumps to the place stored here. The
        // destructor then releases the library's memory, after success and failure alike.
        if (setjmp (failure) != 0)
            return {};

        jpeg_create_decompress (&jpeg);
        jpeg_mem_src (&jpeg, static_cast<const unsigned char*> (bytes.getData()), bytes.getSize());
        jpeg_read_header (&jpeg, TRUE);
        image = MakeImage (false, jpeg.image_width, jpeg.image_height);
        if (image.isNull())
            return {};

        // Reading the header sets a default colour space and starting uses it, so the choice has
        // to fall between the two.
        jpeg.out_color_space = JCS_EXT_BGR;
        jpeg_start_decompress (&jpeg);
        pixels.emplace (image, juce::Image::BitmapData::writeOnly);
        while (jpeg.output_scanline < jpeg.output_height)
        {
            // No scaling is asked for, so the output has the size from the header and each line
            // fits its row of the image.
            auto* line = pixels->getLinePointer (int (jpeg.output_scanline));
            jpeg_read_scanlines (&jpeg, &line, 1);
        }
        return image;
    }

private:
    static void GiveUp (j_common_ptr common)
    {
        std::longjmp (static_cast<JpegDecoder*> (common->client_data)->failure, 1);
    }

    jpeg_decompress_struct jpeg {};
    jpeg_error_mgr errors {};
    std::jmp_buf failure;
    // These two are members and not locals of Decode, because a long jump must not skip
    // destructors. The pixel access comes second, so it is released before the image it points
    // into.
    juce::Image image;
    std::optional<juce::Image::BitmapData> pixels;
};

/** Reads the first picture of a file. */
class GifDecoder
{
public:
    explicit GifDecoder (const juce::MemoryBlock& bytes) : rest (bytes.begin(), bytes.getSize()) {}

    juce::Image Decode()
    {
        try
        {
            ReadUpToPicture();
            return ReadPicture();
        }
        catch (const Damage&)
        {
            return {};
        }
    }

private:
    struct Damage
    {
    };

    static void Require (bool condition)
    {
        if (! condition)
            throw Damage();
    }

    std::string_view Take (size_t count)
    {
        // Every read of the file passes here, so a length beyond the end throws before anything is
        // touched.
        Require (count <= rest.size());
        const auto taken = rest.substr (0, count);
        rest.remove_prefix (count);
        return taken;
    }

    juce::uint8 TakeByte() { return juce::uint8 (Take (1)[0]); }
    size_t TakeWord() { return juce::ByteOrder::littleEndianShort (Take (2).data()); }

    /** Data comes in blocks, each behind its length. */
    std::string TakeBlocks()
    {
        std::string data;
        // A length of zero ends the chain. The pieces are joined because LZW codes run across
        // block borders.
        while (const auto length = TakeByte())
            data += Take (length);
        return data;
    }

    void ReadPalette (int flags)
    {
        constexpr int isPresent = 0x80, sizeBits = 0x07;

        // The low three bits give 2 to 256 entries: 0 means 2, 7 means 256, so the palette cannot
        // overflow. The braces matter, as they fix the order of the three reads, which parentheses
        // would leave open.
        for (size_t i = 0; (flags & isPresent) != 0 && i < 2u << (flags & sizeBits); ++i)
            palette[i] = juce::Colour { TakeByte(), TakeByte(), TakeByte() };
    }

    void ReadUpToPicture()
    {
        constexpr int pictureMark = ',', extensionMark = '!', controlLabel = 0xf9, hasTransparency = 0x01;

        const auto signature = Take (6);
        Require (signature == "GIF87a" || signature == "GIF89a");
        Take (4); // the size of the screen
        const auto flags = TakeByte();
        Take (2); // its colour and aspect
        ReadPalette (flags);

        for (auto mark = TakeByte(); mark != pictureMark; mark = TakeByte())
        {
            Require (mark == extensionMark);
            const auto label = TakeByte();
            const auto data = TakeBlocks();
            if (label == controlLabel && data.size() >= 4 && (data[0] & hasTransparency) != 0)
                transparent = juce::uint8 (data[3]);
        }
    }

    juce::Image ReadPicture()
    {
        constexpr int isInterlaced = 0x40;
        using Passes = std::vector<std::pair<size_t, size_t>>; // the first line of each, and the step

        Take (4); // its place on the screen
        const auto width = TakeWord(), height = TakeWord();
        const auto flags = TakeByte();
        Require (width * height > 0 && width * height <= mostPixels);
        ReadPalette (flags);
        // After both palettes, since either could give this entry a colour again.
        if (transparent)
            palette[*transparent] = {};

        const auto indexBits = TakeByte();
        const auto indices = Expand (TakeBlocks(), indexBits, width * height);
        // Interlaced lines arrive in four passes. With a height of 10 the order is 0, 8, then 4,
        // then 2, 6, then 1, 3, 5, 7, 9, so each line is filled once.
        const auto passes =
            (flags & isInterlaced) != 0 ? Passes { { 0, 8 }, { 4, 8 }, { 2, 4 }, { 1, 2 } } : Passes { { 0, 1 } };

        auto image = MakeImage (transparent.has_value(), width, height);
        const juce::Image::BitmapData pixels (image, juce::Image::BitmapData::writeOnly);
        auto index = indices.begin();
        for (const auto& [first, step] : passes)
            for (auto y = first; y < height; y += step)
                for (size_t x = 0; x < width; ++x)
                    pixels.setPixelColour (int (x), int (y), palette[*index++]);
        return image;
    }

    /** LZW, until there are that many indices. A code is an index, or stands for a run of earlier output. */
    static std::vector<juce::uint8> Expand (const std::string& data, unsigned indexBits, size_t count)
    {
        constexpr size_t mostCodes = 1 << 12;
        Require (indexBits >= 2 && indexBits <= 8);
        const size_t clearCode = size_t (1) << indexBits, firstRunCode = clearCode + 2;

        std::vector<juce::uint8> output;
        // A run is kept as a range of positions in the output, not as a copy. Clearing the runs
        // leaves the output alone.
        std::vector<juce::Range<size_t>> runs;

        for (size_t position = 0; output.size() < count;)
        {
            // Codes grow with the largest one that can come next. With 2 index bits the runs start
            // at code 6: after two codes the largest is 7, which takes 3 bits; after the third it
            // is 8, which takes 4.
            const auto width = size_t (juce::findHighestSetBit (juce::uint32 (firstRunCode + runs.size() - 1)) + 1);
            Require (position + width <= 8 * data.size());
            const size_t code =
                juce::readLittleEndianBitsInBuffer (data.data(), juce::uint32 (position), juce::uint32 (width));
            position += width;

            if (code == clearCode)
            {
                runs.clear();
                continue;
            }

            const auto start = output.size();
            if (code < clearCode)
            {
                output.push_back (juce::uint8 (code));
            }
            else
            {
                // The code between clear and the first run marks the end of the data; coming
                // before there are enough indices, it counts as damage.
                Require (code >= firstRunCode && code - firstRunCode < runs.size());
                const auto run = runs[code - firstRunCode];
                // The newest run may end one index beyond the output, and copying one by one fills
                // that gap in time. After a first index 5 the run is positions 0 to 1; its code
                // appends 5, then the 5 just written.
                for (auto i = run.getStart(); i < run.getEnd(); ++i)
                    output.push_back (output[i]);
            }

            // The next code stands for what this one gave and the index that follows it.
            if (firstRunCode + runs.size() < mostCodes)
                runs.emplace_back (start, output.size() + 1);
        }
        return output;
    }

    std::string_view rest;
    std::array<juce::Colour, 256> palette {};
    std::optional<juce::uint8> transparent;
};
} // namespace

juce::Image DecodePicture (const juce::MemoryBlock& bytes)
{
    if (bytes.isEmpty())
        return {};

    // The mark is a char literal, so it matches whether char is signed or not. PNG takes all the
    // rest, since libpng checks the signature itself.
    switch (bytes[0])
    {
        case '\xff': return JpegDecoder().Decode (bytes);
        case 'G': return GifDecoder (bytes).Decode();
        default: return DecodePng (bytes);
    }
}
