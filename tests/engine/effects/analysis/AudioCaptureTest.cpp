#include "engine/effects/EffectCases.h"
#include "engine/framework/Files.h"

#include <sys/resource.h>

#include <csignal>
#include <cstring>

using namespace Vto;
namespace fs = std::filesystem;

namespace
{
/** The test program's home folder is a scratch one. */
struct AudioCapture : testing::Test
{
    AudioCapture() { effect.changeUid ("Take"); }
    ~AudioCapture() override { fs::remove_all (folder.parent_path()); }

    void record (Signal const& input)
    {
        bench.set (effect, "Record", 1);
        bench.render (input);
    }

    void press (std::string const& parameter, float value)
    {
        bench.set (effect, parameter, value);
        bench.render (silence (1));
    }

    bool isRecording() { return effect.getParameter (indexOf (effect, "Record")) > 0; }

    /** The samples of a file whose header must agree with its length. */
    std::vector<int16_t> read (std::string const& name = "Take.wav", uint32_t rate = 48000)
    {
        auto const bytes = Ostrak::readWholeFile (folder / name).value();
        uint32_t header[11];
        std::vector<int16_t> samples ((bytes.size() - sizeof (header)) / 2);
        std::memcpy (header, bytes.data(), sizeof (header));
        std::copy_n (bytes.data() + sizeof (header), 2 * samples.size(), reinterpret_cast<char*> (samples.data()));

        EXPECT_THAT ((std::array { header[1], header[6], header[10], header[10] % 4 }),
                     testing::ElementsAre (bytes.size() - 8, rate, bytes.size() - sizeof (header), 0));
        return samples;
    }

    fs::path const folder = fs::path (std::getenv ("HOME")) / ".local/share/Maker/Product";
    TypeBench bench { 48000, R"({"vendorName":"Maker","name":"Product"})" };
    VtoEffect& effect = bench.add ("@FXCAPTURE");
};

/** While it lives, no file grows beyond this many bytes. */
class FullDisk
{
public:
    explicit FullDisk (rlim_t bytes)
    {
        getrlimit (RLIMIT_FSIZE, &before);
        rlimit const limit { bytes, before.rlim_max };
        setrlimit (RLIMIT_FSIZE, &limit);
    }

    ~FullDisk()
    {
        setrlimit (RLIMIT_FSIZE, &before);
        std::signal (SIGXFSZ, handler);
    }

private:
    rlimit before;
    sighandler_t const handler = std::signal (SIGXFSZ, SIG_IGN);
};
} // namespace

TEST_F (AudioCapture, WritesBothSidesAndSaturates)
{
    press ("Record", 0.5f);
    EXPECT_FALSE (fs::exists (folder));

    Signal left { 1, 1.5f, NAN, 0.5f }, right { -1, -INFINITY, 0, -0.25f };
    bench.set (effect, "Record", 0.51f);
    bench.render (left, right);
    press ("Save", 1);

    EXPECT_FALSE (isRecording());
    EXPECT_THAT (read(), testing::ElementsAre (32767, -32768, 32767, -32768, 0, 0, 16383, -8192));
}

TEST_F (AudioCapture, EachTakeReplacesTheLastAndEndsWithTheEffect)
{
    record (noise (3000));
    press ("Record", 0);
    EXPECT_EQ (read().size(), 6000u);

    record (noise (2000));
    bench.setSampleRate (96000);
    bench.render (noise (500));
    bench.effects.clear();
    EXPECT_EQ (read ("Take.wav", 96000).size(), 1000u);
}

TEST_F (AudioCapture, AFullDiskEndsTheTakeWithWhatFitted)
{
    // The first runs full while it plays, the second only when the file is closed.
    for (auto const& [frames, room] : { std::pair (48000, 2500u), { 500, 100u } })
    {
        {
            FullDisk const disk (44 + 4 * room + 3);
            record (constant (1, frames));

            if (frames == 500)
                press ("Record", 0);
        }

        EXPECT_FALSE (isRecording());
        EXPECT_EQ (read(), std::vector<int16_t> (2 * room, 32767));
    }

    {
        FullDisk const disk (10);
        record (silence (1));
    }

    EXPECT_FALSE (isRecording());
    EXPECT_TRUE (fs::is_empty (folder));
}

TEST_F (AudioCapture, SwitchesItselfOffWhenTheFileCannotBeMade)
{
    fs::create_directories (folder / "Take.wav");
    record (noise (10));
    EXPECT_FALSE (isRecording());
}

TEST_F (AudioCapture, AUidFromAPatchStaysInTheFolder)
{
    for (auto const& [uid, name] :
         { std::pair ("../../x", ".._.._x.wav"), { "/tmp/x", "_tmp_x.wav" }, { R"(x.so\u0000)", "x.so_.wav" } })
    {
        bench.load (json (R"([{"path":"@FXCAPTURE","parameters":[1,0,0,1,0,1,0],"uid":")" + std::string (uid) + "\"}]"),
                    json ("[]"));
        bench.render (noise (10));
        bench.effects.clear();
        EXPECT_EQ (read (name).size(), 20u);
    }
}
