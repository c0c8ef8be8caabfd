// What another program says about a document.
#pragma once

#include <cstdio>
#include <doctest/doctest.h>
#include <string>

// Runs a shell command and returns its standard output; a failed start ends the test case, a
// nonzero exit status only marks it failed.
inline std::string output_of(const std::string &command)
{
    std::string text;
    FILE *const program = popen(command.c_str(), "r");
    REQUIRE(program);
    for (int c = std::getc(program); c != EOF; c = std::getc(program))
        text += char(c);
    CHECK(pclose(program) == 0);
    return text;
}
