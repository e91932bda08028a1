#include "wrapper/SongClock.h"

#include <gtest/gtest.h>

TEST (SongClock, KnowsAStopFromASilenceInWhichTheSongPlayedOn)
{
    struct Case
    {
        const char* what;
        double silence, jump; // in seconds, between two blocks
        bool isSuspended, isOffline, hasStood;
    };

    for (const auto& c : {
             Case { "a loop in long blocks", 0.19, -4, false, false, false },
             Case { "a drop-out", 0.9, 0, false, false, false },
             Case { "the plug-in slept", 20, 20.3, false, false, false },
             Case { "the song is played again", 0.3, -4, false, false, true },
             Case { "its first half second is played again", 0.3, -0.5, false, false, true },
             Case { "another part is played", 5, 2, false, false, true },
             Case { "the next part is exported", 3, 0, false, false, true },
             Case { "the plug-in was suspended for a moment", 0, 0, true, false, false },
             Case { "it was suspended, and the song played on", 20, 20.3, true, false, false },
             Case { "it was suspended, and the song begins anew at once", 0, -4, true, false, true },
             Case { "it was suspended in an export", 0.1, 20, true, true, false },
             Case { "the song is exported again", 0.1, -4, true, true, true },
         })
    {
        SongClock clock;
        clock.Follow ({ 10, 0.01, c.isOffline }, 100);
        clock.TakeStop(); // before its first block

        if (c.isSuspended)
            clock.Suspend();

        clock.Follow ({ 10.01 + c.jump, 0.01, c.isOffline }, 100.01 + c.silence);
        EXPECT_EQ (clock.TakeStop(), c.hasStood) << c.what;
        EXPECT_FALSE (clock.TakeStop()) << c.what;
    }
}
