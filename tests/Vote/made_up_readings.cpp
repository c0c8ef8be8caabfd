#include "made_up_readings.h"

#include "Vote/voting.h"

TEST_CASE("A word that all engines read alike stays, whatever they make of its neighbours")
{
    constexpr uint32_t PAGES = 400;
    constexpr int WORDS = 150;
    const std::initializer_list<const char *> known = {
        "account", "answer",   "balance", "because", "building", "capital", "carefully", "centre", "charge",  "clients",
        "column",  "company",  "country", "daily",   "decision", "detail",  "district",  "during", "early",   "energy",
        "evening", "example",  "factory", "figure",  "final",    "foreign", "garden",    "group",  "harbour", "health",
        "history", "hospital", "improve", "income",  "invoice",  "journey", "kitchen",   "letter", "library", "market",
        "meeting", "modern",   "monthly", "nearly",  "office",   "opinion", "paper",     "people", "picture", "price",
        "the",     "of",       "and",     "a",       "in",       "to",      "is",        "was",    "for",     "by"};
    std::vector<std::string> printed(known.begin(), known.end());
    for (const char *name : {"Kalliope", "mbrane", "Tolvaj", "xterm", "oolite", "Ilford", "rnu", "cloister"})
        printed.push_back(name); // no dictionary knows them
    const Words dictionary(known);
    REQUIRE(_VoteInit() == ZOV_OK);
    ::Page page;
    uint32_t alike = 0;
    for (uint32_t seed = 1; seed <= PAGES; ++seed) {
        MadeUpPage text(seed, printed, WORDS);
        const bool mixes = seed & 1, hasThird = seed & 2;
        const Letters first = text.read(int(seed % 60), mixes), second = text.read(int(seed * 7 % 120), mixes),
                      third = hasThird ? text.read(int(seed * 7 % 240), mixes) : Letters();
        Letters voted;
        REQUIRE(voting::vote(page.handle(), dictionary, first, second, third, voted) == ZOV_OK);
        const auto a = places_of_words(first), b = places_of_words(second), c = places_of_words(third),
                   result = places_of_words(voted);
        for (const auto &word : places_of_words(text.printed())) {
            if (!a.count(word) || !b.count(word) || (hasThird && !c.count(word)))
                continue;
            ++alike;
            if (result.count(word) == 1)
                continue;
            CAPTURE(seed);
            CAPTURE(word.first);
            CHECK(result.count(word) == 1);
        }
    }
    CHECK(alike > PAGES * WORDS / 4);
    _VoteQuit();
}
