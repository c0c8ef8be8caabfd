// Reads a page as a user does, and compares its text with what is printed.
#pragma once

#include <doctest/doctest.h>

#include "agreement.h"
#include "host.h"

inline void check_page(const std::string &image, const std::string &truth, const Agreement &least)
{
    const Folder folder;
    const std::string document = folder / "page.txt";
    const Outcome outcome = recognize(image, document);
    CAPTURE(outcome.messages);
    REQUIRE(outcome.status == 0);
    const std::string text = contents(document);
    CAPTURE(text);
    const Agreement agreement = compare_texts(truth, text);
    CHECK(agreement.characters >= least.characters);
    CHECK(agreement.words >= least.words);
}
