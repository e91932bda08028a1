#pragma once

#include "tools/support/ScratchFolder.h"

#include <clocale>

/** While it lives, the process writes and reads numbers with a decimal comma, as some hosts make it do.
    The locale is compiled here, since a machine need not have one installed. */
class CommaLocale
{
public:
    CommaLocale()
    {
        const auto source = folder.Write (
            "source", "LC_NUMERIC\ndecimal_point \",\"\nthousands_sep \"\"\ngrouping -1\nEND LC_NUMERIC\n");
        const auto command = "localedef --force -i " + source + " " + folder.GetPath() + "/comma 2>/dev/null";
        [[maybe_unused]] const auto missingCategories = std::system (command.c_str());

        setenv ("LOCPATH", folder.GetPath().c_str(), 1);
        const auto* const name = std::setlocale (LC_NUMERIC, "comma");
        unsetenv ("LOCPATH");

        if (name == nullptr || *std::localeconv()->decimal_point != ',')
            throw std::runtime_error ("Cannot make a locale with a decimal comma");
    }

    ~CommaLocale() { std::setlocale (LC_NUMERIC, "C"); }

private:
    ScratchFolder folder;
};
