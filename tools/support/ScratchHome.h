#pragma once

#include "tools/support/ScratchFolder.h"

/** Points the process at an empty home folder, so that no test reads or writes the user's settings and presets. */
class ScratchHome
{
public:
    ScratchHome()
    {
        setenv ("HOME", folder.GetPath().c_str(), 1);
        unsetenv ("XDG_CONFIG_HOME");
        unsetenv ("XDG_DATA_HOME");
    }

private:
    ScratchFolder folder;
};
