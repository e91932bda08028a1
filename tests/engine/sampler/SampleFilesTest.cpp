/*
 * Tests the way of a sample from its file to the memory that voices play. Most cases write audio
 * and a JSON description into a scratch folder, look up the metadata through an expansion, and
 * then read frames or decode the whole sample. Metadata that is null means that the sample was
 * refused, which is how damaged, unsupported and missing files show. The sounds are generated, so
 * what is read can be compared with what was written. Further cases cover the WAV writer, sharing
 * of decoded samples, and transposition by an octave or a free ratio.
 */
#include "engine/framework/Files.h"
#include "engine/sampler/AudioReaders.h"
#include "engine/sampler/PhaseVocoderPitchShifter.h"
#include "engine/sampler/SampleProviders.h"
#include "engine/sampler/WavWriter.h"
#include "support/RecordedAlerts.h"
#include "tools/support/SampleBytes.h"
#include "tools/support/ScratchFolder.h"

#include <gmock/gmock.h>

using namespace Vto;
using namespace signals;
using testing::ElementsAre;

namespace
{
// A scratch folder that serves as a sample pack. All packs get the same id, so two of them can
// hold samples that differ neither in id nor in path.
struct Pack
{
    Pack() { expansion.id = "ABCD"; }

    // Writes the description and the audio side by side and looks the sample up at once. The
    // result is null if either of them is refused.
    SampleMetaData* add (std::string const& name, std::string const& audio, std::string const& json = "{}")
    {
        folder.Write (name + ".vtos", json);
        folder.Write (name + ".vtor", audio);
        return find (name + ".vtos");
    }

    // The SampleFile is a temporary, yet the pointer is used after it, so the metadata must not
    // belong to it.
    SampleMetaData* find (std::string const& path) { return SampleFile (&expansion, path).getMetaData(); }
    auto decode (SampleMetaData* sample) { return InMemorySampleDataRegistry::get (sample, expansion.files.get()); }

    // Has to stay before the expansion, whose initialiser asks the folder for its path.
    ScratchFolder folder;
    VtoExpansion expansion { folder.GetPath(), {} };
};

std::vector<int> numbersOf (LoopDefinition const& l) { return { l.start, l.length, l.crossfade, l.type }; }

std::string wavWithKeyAndLoop()
{
    juce::StringPairArray values;
    // The pitch fraction counts in 2^32 parts of a semitone, so 1073741824 = 2^30 is a quarter.
    // The end of the loop is its last frame: 100 to 199 makes 100 frames.
    values.addMap ({ { "MidiUnityNote", "64" },
                     { "MidiPitchFraction", "1073741824" },
                     { "NumSampleLoops", "1" },
                     { "Loop0Start", "100" },
                     { "Loop0End", "199" },
                     { "NumCueLabels", "1" },
                     { "CueLabel0Text", "a label" } });
    return encode (juce::WavAudioFormat(), { noise (250) }, 44100, 16, values);
}
} // namespace

TEST (WavWriter, WritesAFileThatReadsBack)
{
    ScratchFolder folder;
    auto const path = folder.GetPath() + "/take.wav";
    int16_t const frames[] { 0, 16384, 0, -16384, 0, 8192 };

    WavWriter writer (48000);
    writer.open (path);
    // An item is one frame of two 16-bit samples, so fwrite returns frames, 3 here, and not bytes.
    // The writer needs that count for the sizes in its header.
    writer.frames = (uint32_t) std::fwrite (frames, 4, 3, writer.file);
    writer.setSampleRate (44100);
    // Opening another file finishes the first one with its true sizes and the rate set last. The
    // folder is missing, so no file is open afterwards.
    writer.open (folder.GetPath() + "/missing/take.wav");
    EXPECT_EQ (writer.file, nullptr);

    auto const bytes = *Ostrak::readWholeFile (path);
    auto const wordAt = [&] (size_t at) { return juce::ByteOrder::littleEndianInt (&bytes[at]); };
    // 44 bytes of header and 12 of audio make 56. The RIFF size leaves out the first 8, which
    // gives 48. The byte rate is 44100 * 4 = 176400, so the changed rate has reached the header.
    EXPECT_THAT ((std::vector<size_t> { bytes.size(), wordAt (4), wordAt (28), wordAt (40) }),
                 ElementsAre (56, 48, 176400, 12));

    AutodetectSampleProvider shown;
    ASSERT_TRUE (shown.load (path));
    shown.setChannel (1);
    EXPECT_EQ (shown.getNumPoints(), 3u);
    EXPECT_EQ (shown.getValue (1), -0.5f);
    // A failed load empties the provider, so the take from before is not shown any longer.
    EXPECT_FALSE (shown.load ("take.wav"));
    EXPECT_EQ (shown.getNumPoints(), 0u);
}

TEST (SampleFiles, WavAndFlacReadAlike)
{
    // The channels differ, so that swapped ones would be noticed.
    std::vector const sound { noise (1000, 0.9f, 1), noise (1000, 0.9f, 2) };

    for (auto const& audio : { encode (juce::WavAudioFormat(), sound, 48000, 24), flacOf (sound) })
    {
        Pack pack;
        auto* const a = pack.add ("impulses/a", audio, R"({"k":62,"t":-10,"l":[{"s":100,"n":50,"x":40,"m":1},
                                                                                {"s":900,"n":9999,"x":-1,"m":7}]})");
        ASSERT_NE (a, nullptr);
        EXPECT_THAT ((std::vector<int> { a->channels, a->frames, (int) a->sampleRate, a->rootKey, a->fineTune }),
                     ElementsAre (2, 1000, 48000, 62, -10));
        EXPECT_TRUE (a->rootKeySet && a->isRawSample());
        // The crossfade of 40 is cut to half the loop's length, 50 / 2 = 25.
        EXPECT_THAT (numbersOf (*a->getLoop (0)), ElementsAre (100, 50, 25, 1));
        // Only 100 of the 9999 frames are left after frame 900. The negative crossfade becomes 0
        // and the unknown type 7 becomes 2.
        EXPECT_THAT (numbersOf (*a->getLoop (1)), ElementsAre (900, 100, 0, 2));
        EXPECT_EQ (a->getReferencePath (true), "<ABCD>:impulses/a.vtos");
        EXPECT_EQ (pack.find ("impulses/a.vtor"), a);

        RawDataSource source;
        ASSERT_TRUE (source.open (&pack.expansion, "impulses/a.vtos") && source.load());
        // 995 of the 1000 frames are read, so 5 remain for the padded read below. The ones in rest
        // prove that silence is really written.
        Signal left (995), right (995), rest (20, 1);
        EXPECT_EQ (source.readStereo (left.data(), right.data(), 995), 995);
        EXPECT_LT (peakOf (difference (left, sound[0])) + peakOf (difference (right, sound[1])), 1e-6);
        // Asks for 10 frames, gets 5 and returns the number of real ones. Interleaved, these fill
        // the values 0 to 9, so value 9 is the last right sample, and the other ten are zeros.
        EXPECT_EQ (source.readFramesPadded (rest.data(), 10), 5);
        EXPECT_NEAR (rest[9], sound[1].back(), 1e-6);
        EXPECT_EQ (slice (rest, 10), silence (10));
    }
}

TEST (SampleFiles, ReadFromTheMiddleOfCompressedArchives)
{
    auto const sound = noise (50000, 0.9f);
    juce::ZipFile::Builder builder;

    // The entries are compressed, so a frame in the middle has no fixed place in the archive. The
    // streams keep copies of the bytes, because the list that owns them is gone when the archive
    // is written.
    for (auto const& [name, bytes] : { std::pair { "a.wav", wavOf ({ sound }) }, { "a.flac", flacOf ({ sound }) } })
        builder.addEntry (new juce::MemoryInputStream (bytes.data(), bytes.size(), true), 6, name,
                          juce::Time::getCurrentTime());

    juce::MemoryOutputStream zip;
    builder.writeToStream (zip, nullptr);
    ScratchFolder folder;
    VtoExpansion const pack (folder.Write ("pack.vtoz", { (char const*) zip.getData(), zip.getDataSize() }), {});

    for (auto const* name : { "a.wav", "a.flac" })
    {
        Signal rest (20000);
        readInterleaved (*SampleFile (&pack, name).createReader(), 30000, 20000, 1, rest.data());
        EXPECT_LT (peakOf (difference (rest, slice (sound, 30000))), 1e-6) << name;
    }
}

TEST (SampleFiles, ASamplerChunkGivesKeyAndLoop)
{
    Pack pack;
    pack.folder.Write ("a.wav", wavWithKeyAndLoop());
    auto* const a = pack.find ("a.wav");
    // 64 from the note and 0.25 from its fraction. There is no description beside this file, so
    // all of this comes from the audio file itself.
    EXPECT_EQ (a->getRootNote(), 64.25f);
    EXPECT_THAT (numbersOf (*a->getLoop (0)), ElementsAre (100, 100, 0, 0));
}

TEST (SampleFiles, WhatIsNoSampleHasNoMetadata)
{
    Pack pack;
    // A description without audio is no sample either.
    pack.folder.Write ("alone.vtos", "{}");
    EXPECT_EQ (pack.add ("broken", wavOf ({ noise (9) }), "{"), nullptr);
    EXPECT_EQ (pack.add ("text", "RIFF, but no audio"), nullptr);
    EXPECT_EQ (pack.add ("empty", wavOf ({ {} })), nullptr);

    for (auto const* path : { "alone.vtos", "missing.wav", "../a.wav", "" })
        EXPECT_FALSE (RawDataSource().open (&pack.expansion, path)) << path;
}

TEST (SampleFiles, OfAFileCutAnywhereAWavPlaysWhatIsThereAndAFlacIsRefused)
{
    Pack pack;
    auto const wav = wavWithKeyAndLoop(), flac = flacOf ({ constant (0.5f, 10000) });
    // The frames begin after the chunk's name and its size, 4 bytes each.
    auto const framesAt = wav.find ("data") + 8;

    for (size_t size = 0; size < wav.size(); ++size)
    {
        auto const* const sample = pack.add ("wav" + std::to_string (size), wav.substr (0, size));
        // A frame has 2 bytes, and half a frame does not count: 5 bytes of audio give 2 frames. A
        // cut at or before the first frame must give 0. This holds up to the end of the file
        // because the audio is the last chunk.
        EXPECT_EQ (sample != nullptr ? (size_t) sample->frames : 0, std::max (size, framesAt) / 2 - framesAt / 2);
    }

    // Goes up to one byte short of the whole, so even the smallest loss is refused.
    for (size_t size = 0; size < flac.size(); ++size)
        EXPECT_EQ (pack.add ("flac" + std::to_string (size), flac.substr (0, size)), nullptr) << size;
}

TEST (SampleFiles, AWavWhoseSizesWereNeverWrittenPlaysToItsEnd)
{
    auto const sound = noise (1000, 0.9f);
    auto const whole = wavOf ({ sound });
    // The size follows the name directly. Taking 4 from this place gives the RIFF size of a file
    // that ends with its header: 4 more bytes for the size itself, less the 8 that RIFF does not
    // count.
    auto const dataSizeAt = whole.find ("data") + 4;

    // As recorders leave them: before the first frame, into a pipe, and with a true length but no more.
    for (auto const& [riffSize, dataSize] : { std::pair<uint32_t, uint32_t> (0, 0),
                                              { (uint32_t) dataSizeAt - 4, 0 },
                                              { UINT32_MAX, UINT32_MAX },
                                              { UINT32_MAX, 0 },
                                              { 0x7FFFF024, 0x7FFFF000 },
                                              { 0, 4000 } })
    {
        auto audio = whole;
        auto const write = [&] (size_t at, uint32_t size) { std::memcpy (&audio[at], &size, sizeof size); };
        write (4, riffSize);
        write (dataSizeAt, dataSize);

        Pack pack;
        auto const data = pack.decode (pack.add ("a", audio));
        ASSERT_NE (data, nullptr) << riffSize << " " << dataSize;
        // The decoded data has padding after the last frame, hence the slice.
        EXPECT_EQ (slice (data->samples, 0, 1000), sound);
    }
}

TEST (SampleFiles, AFormatThatCannotBePlayedIsNamedOnce)
{
    // Counted from the chunk's name: 8 bytes of name and size come before the encoding, and the
    // bits stand 14 bytes after it. Writing the low byte is enough, since the high ones are zero
    // already.
    constexpr size_t encodingAt = 8, bitsAt = 22;

    for (auto const& [encoding, bits, name] :
         { std::tuple (2, 4, "ADPCM"), { 17, 4, "ADPCM" }, { 7, 8, "mu-law" }, { 3, 64, "64-bit float" } })
    {
        auto audio = encode (juce::WavAudioFormat(), { noise (100) }, 44100, 16);
        auto const format = audio.find ("fmt ");
        audio[format + encodingAt] = (char) encoding;
        audio[format + bitsAt] = (char) bits;

        Pack pack;
        RecordedAlerts const alerts;
        // The sample is looked up twice, but the list of alerts must have exactly one entry.
        EXPECT_EQ (pack.add ("a", audio), nullptr);
        EXPECT_EQ (pack.find ("a.vtos"), nullptr);
        EXPECT_THAT (alerts.shown,
                     ElementsAre (testing::AllOf (testing::HasSubstr ("/a."), testing::HasSubstr (name))));
    }
}

TEST (SampleFiles, AFlacHeaderThatPromisesTooMuchIsRefused)
{
    // Places in the FLAC stream header. At 20, adding 4 raises the channel field by 2, so mono
    // claims to be three channels. At 22, it adds 2^26 frames to the 5000 that are there.
    constexpr size_t channelsAt = 20, lengthAt = 22;

    for (size_t const at : { channelsAt, lengthAt })
    {
        auto audio = flacOf ({ noise (5000) });
        audio[at] |= 4;
        EXPECT_EQ (Pack().add ("a", audio), nullptr) << at;
    }
}

TEST (SampleFiles, ChunksOfNoInterestDoNoHarm)
{
    // Four bytes, lowest first. The top byte is fixed at 0, so n must stay below 2^24.
    auto const word = [] (size_t n) { return std::string { (char) n, (char) (n >> 8), (char) (n >> 16), 0 }; };
    // Adds no padding byte after an odd body, so such a chunk can only stand last, as the LIST
    // chunk does.
    auto const chunk = [&] (std::string const& name, std::string const& body)
    { return name + word (body.size()) + body; };
    // Two 16-bit fields share each of the outer words: 0x10001 is encoding 1 with one channel, and
    // the last word is 2 bytes a frame with the bits above them.
    auto const format = [&] (size_t bits)
    { return chunk ("fmt ", word (0x10001) + word (8000) + word (16000) + word (bits << 16 | 2)); };
    // The bytes 0, 0x40, 0, 0 are two frames, 16384 and 0. The first reads as 0.5, which the check
    // below looks for.
    auto const frames = chunk ("data", word (0x4000));

    for (auto const& [chunks, readable] :
         { std::pair { format (16) + chunk ("JUNK", "") + frames, true },
           { format (16) + frames + chunk ("LIST", "adtl?"), true },
           { format (16) + frames + chunk ("iXML", juce::String::repeatedString ("<a>", 200000).toStdString()), true },
           { format (80) + frames, false } })
    {
        Pack pack;
        auto const data = pack.decode (pack.add ("a", chunk ("RIFF", "WAVE" + chunks)));
        EXPECT_EQ (data != nullptr && data->samples[0] == 0.5f, readable) << chunks.size();
    }
}

TEST (SampleMemory, IsSharedWhileHeldAndKeepsPacksApart)
{
    Pack one, other;
    // NaN must not reach the voices and becomes 0. The last frame is repeated four times behind
    // the end, so 3 frames make 7 values.
    auto* const a = one.add ("a", wavOf ({ { 0.1f, NAN, 0.3f } }));
    auto data = one.decode (a);
    EXPECT_THAT (data->samples, ElementsAre (0.1f, 0, 0.3f, 0.3f, 0.3f, 0.3f, 0.3f));
    EXPECT_EQ (data->getChannel (1), nullptr);
    EXPECT_EQ (one.decode (a), data);

    // Letting go of the last pointer frees the samples, so the registry itself must not keep them
    // alive. The next decode loads them anew.
    std::weak_ptr const first = std::exchange (data, nullptr);
    EXPECT_TRUE (first.expired());
    EXPECT_NE (one.decode (a), nullptr);

    // This sample has the same path and pack id as the mono one above, and must still get its own
    // data.
    auto const stereo = other.decode (other.add ("a", wavOf ({ { 0.1f, 0.2f }, { 0.3f, 0.4f } })));
    EXPECT_THAT (slice (stereo->samples, 0, 6), ElementsAre (0.1f, 0.3f, 0.2f, 0.4f, 0.2f, 0.4f));
    // Rearranges the memory in place: the left channel with its padding takes the first 6 values,
    // and the right one starts at 6.
    stereo->setInterleaved (true);
    EXPECT_THAT (slice (stereo->samples, 0, 8), ElementsAre (0.1f, 0.2f, 0.2f, 0.2f, 0.2f, 0.2f, 0.3f, 0.4f));
}

TEST (SampleMemory, AnOctaveHigherIsHalfAsLong)
{
    Pack pack;
    auto const data =
        pack.decode (pack.add ("a", wavOf ({ sine (1000.0 / 44100, 8192) }), R"({"l":[{"s":100,"n":50,"x":10}]})"));
    auto const higher = data->octaveShift();

    // Length and loop are halved, and the root goes up 12 semitones from the default 60, so that a
    // key still sounds at its pitch.
    EXPECT_EQ (higher->metadata->frames, 4096);
    EXPECT_EQ (higher->metadata->getRootNote(), 72);
    EXPECT_EQ (higher->speedFactor, 2);
    EXPECT_THAT (numbersOf (*higher->metadata->getLoop (0)), ElementsAre (50, 25, 5, 0));
    // Leaves out 16 frames at either end, where the resampled sound has no full surroundings.
    EXPECT_LT (peakOf (slice (difference (sine (2000.0 / 44100, 4080), higher->samples), 16)), 0.001);

    // The shifted data is made once and kept. A root changed later on the source must reach it all
    // the same: 40 + 12 = 52.
    data->metadata->setRoot (40, 0);
    EXPECT_EQ (data->octaveShift(), higher);
    EXPECT_EQ (higher->metadata->getRootNote(), 52);
}

TEST (PhaseVocoderPitchShifter, DelaysAtRatioOneAndTransposesAtOthers)
{
    auto const input = sine (1000.0 / 44100, 12000);
    auto const shifted = [&] (float ratio)
    {
        auto samples = input;
        PhaseVocoderPitchShifter shifter;
        shifter.init (1024, 32);
        // Works in place, and in two blocks of uneven length, so the result must not depend on how
        // the sound is divided.
        shifter.process (777, samples.data(), samples.data(), ratio);
        shifter.process (12000 - 777, &samples[777], &samples[777], ratio);
        return slice (samples, 4000);
    };

    // At ratio 1 the output is the input delayed by 1024 - 32 = 992 frames. The first 4000 frames
    // are left out, so the start does not count.
    EXPECT_LT (peakOf (difference (shifted (1), slice (input, 4000 - 992))), 0.01);
    EXPECT_NEAR (frequencyOf (shifted (2)) * 44100, 2000, 2);
}
