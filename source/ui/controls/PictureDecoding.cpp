#include "ui/controls/PictureDecoding.h"

#include <csetjmp>
#include <jpeglib.h>
#include <optional>
#include <png.h>

// The two libraries are called directly. JUCE's own loaders carry on after the libraries' fatal errors, so that a file
// that is cut short ends the host; its GIF loader writes beyond its tables, which is why there is none here.

namespace
{
constexpr juce::uint64 mostPixels = 64 << 20;

/** Null for an absurd size. Pixels lie in memory as blue, green, red and perhaps alpha. */
juce::Image MakeImage (bool hasAlpha, juce::uint64 width, juce::uint64 height)
{
    if (width * height == 0 || width * height > mostPixels)
        return {};
    return { hasAlpha ? juce::Image::ARGB : juce::Image::RGB, int (width), int (height), false,
             juce::SoftwareImageType() };
}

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
    const juce::ScopeGuard release { [&] { png_image_free (&png); } };
    if (! png_image_begin_read_from_memory (&png, bytes.getData(), bytes.getSize()))
        return {};

    const auto hasAlpha = (png.format & PNG_FORMAT_FLAG_ALPHA) != 0;
    auto image = MakeImage (hasAlpha, png.width, png.height);
    if (image.isNull())
        return {};

    const juce::Image::BitmapData pixels (image, juce::Image::BitmapData::writeOnly);
    png.format = hasAlpha ? PNG_FORMAT_BGRA : PNG_FORMAT_BGR;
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
        jpeg.err = jpeg_std_error (&errors);
        jpeg.client_data = this;
        errors.error_exit = GiveUp;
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
        if (setjmp (failure) != 0)
            return {};

        jpeg_create_decompress (&jpeg);
        jpeg_mem_src (&jpeg, static_cast<const unsigned char*> (bytes.getData()), bytes.getSize());
        jpeg_read_header (&jpeg, TRUE);
        image = MakeImage (false, jpeg.image_width, jpeg.image_height);
        if (image.isNull())
            return {};

        jpeg.out_color_space = JCS_EXT_BGR;
        jpeg_start_decompress (&jpeg);
        pixels.emplace (image, juce::Image::BitmapData::writeOnly);
        while (jpeg.output_scanline < jpeg.output_height)
        {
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
    juce::Image image;
    std::optional<juce::Image::BitmapData> pixels;
};
} // namespace

juce::Image DecodePicture (const juce::MemoryBlock& bytes)
{
    constexpr char jpegMarker = '\xff';
    if (bytes.isEmpty())
        return {};
    return bytes[0] == jpegMarker ? JpegDecoder().Decode (bytes) : DecodePng (bytes);
}
