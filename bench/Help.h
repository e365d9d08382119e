#pragma once

#include <algorithm>
#include <cstdio>
#include <string_view>

/// True when the benchmark was only asked what it does.
inline bool asksForHelp(int argc, char **argv, const char *use)
{
    const bool isAsked = std::any_of(argv + 1, argv + argc, [](std::string_view argument) {
        return argument == "--help" || argument == "-h";
    });
    if (isAsked)
        std::fputs(use, stdout);
    return isAsked;
}
