// The records of a result file that change how the letters behind them look, but for their fonts and colours.
#pragma once

#include <algorithm>
#include <string>
#include <vector>

// False for another record. A Look has bold, italic, underlined and size.
template <class Look>
bool take_look(Look &look, const std::string &tag, const std::vector<int> &fields)
{
    constexpr int LARGEST = 254; // points; files hold any number
    if (tag == "BBT" || tag == "EBT")
        look.bold = tag == "BBT";
    else if (tag == "ITO" || tag == "ITF")
        look.italic = tag == "ITO";
    else if (tag == "BUL" || tag == "EUL")
        look.underlined = tag == "BUL";
    else if (tag == "SFS" && !fields.empty())
        look.size = std::clamp(fields[0], 0, LARGEST);
    else
        return false;
    return true;
}
