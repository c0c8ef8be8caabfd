// The 19 kinds of bar codes that a host can ask for, as the settings number them.
//
// Several of them are one code seen in different ways: with its check digit controlled, with its start and stop signs. What
// is read gets the enabled type that fits it best: the one with a check digit before the plain one.
#pragma once

#include <optional>
#include <string>

#include "zovtypes.h"

enum BarType : uint32_t {
    BAR_EAN,
    BAR_SUPPLEMENT,
    BAR_UPC_A,
    BAR_UPC_E,
    BAR_ITF,
    BAR_ITF_CHECKED,
    BAR_39,
    BAR_39_CHECKED,
    BAR_39_STARS,
    BAR_39_ASCII,
    BAR_128,
    BAR_128_CHECK_SENT,
    BAR_CODABAR,
    BAR_CODABAR_ENDS,
    BAR_POSTNET,
    BAR_AIRLINE,
    BAR_UCC_128,
    BAR_2_OF_5,
    BAR_93
};
static_assert(BAR_93 + 1 == ZOV_BAR_TYPES);

struct Enabled {
    BAR_ENA types = {};
    bool operator[](BarType type) const { return types[type] != 0; }
    bool any(std::initializer_list<BarType> some) const
    {
        for (BarType type : some)
            if (types[type])
                return true;
        return false;
    }
};

struct Content {
    BarType type;
    std::string text; // Latin-1
};

// What the bars say, before anything is taken away or added: ITF with all digits, Code 39 without its stars, Codabar with
// both ends. None: the host did not ask for it.
std::optional<Content> itf_content(const Enabled &enabled, const std::string &digits);
std::optional<Content> code39_content(const Enabled &enabled, const std::string &signs);
std::optional<Content> codabar_content(const Enabled &enabled, const std::string &signs);
// check: the value of the check sign.
std::optional<Content> code128_content(const Enabled &enabled, const std::string &text, bool ucc, int check);
// A supplement follows after a blank.
std::optional<Content> ean_content(const Enabled &enabled, const std::string &digits);
std::optional<Content> upc_a_content(const Enabled &enabled, const std::string &digits);
std::optional<Content> upc_e_content(const Enabled &enabled, const std::string &digits);
