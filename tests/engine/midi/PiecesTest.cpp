// A player's notes fall on their own frames, whatever cuts the pieces that are rendered.
#include "engine/midi/PlayerBench.h"

// Each player is rendered in pieces of up to 128 frames and then again in shorter ones; the
// messages must agree down to the frame.
TEST (MidiPlayers, PlayEachNoteAtItsOwnFrame)
{
    struct
    {
        std::string type, program = {};
        Values values = {};
    } const players[] {
        { "@MidiArpeggiator", {}, { { "Tempo", 0.37f } } },
        { "@MidiStepAnimator", R"("steps":[{"noteType":0.33},{"noteType":0.5}])", { { "Tempo", 0.37f } } },
        { "@MidiSequencer",
          R"("midifile":")" SPINDRA_SOURCE_DIR R"(/tests/engine/midi/TwoVoices.mid")",
          { { "PlayPause", 1 } } },
        { "@MidiChord", {}, { { "Delay1", 0.3f }, { "Delay2", 0.71f } } },
        { "@MidiNoteDelay" },
    };

    for (auto const& player : players)
    {
        auto const play = [&player] (int longestPiece)
        {
            PlayerBench bench (player.type, player.values);
            bench.load (player.program);
            // The values are set once more because PlayPause has to come after the program that
            // names the song.
            bench.set (player.values);
            bench.press ({ 60, 64, 67 });
            bench.render (silence (2 * bench.rate), longestPiece);

            std::vector<std::array<int, 4>> messages;

            for (auto const& [frame, status, data1, data2] : bench.heard)
                messages.push_back ({ frame, status, data1, data2 });

            return messages;
        };

        auto const whole = play (128);
        // Without this a player that stays silent would pass, as nothing equals nothing at each
        // length.
        EXPECT_GT (whole.size(), 2u) << player.type;

        for (int const longestPiece : { 1, 50, 77 })
            EXPECT_EQ (play (longestPiece), whole) << player.type << longestPiece;
    }
}
