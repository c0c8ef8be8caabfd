// Spreads `large` items over `small` ones as evenly as possible: 10 over 3 gives 3, 4, 3.
#pragma once

#include <cstdint>

class Spread {
public:
    Spread(int32_t large, int32_t small)
        : share_(large / small), rest_(2 * int64_t{large % small}), round_(2 * int64_t{small}), error_(small)
    {
    }

    int32_t next()
    {
        error_ -= rest_;
        if (error_ > 0)
            return share_;
        error_ += round_;
        return share_ + 1;
    }

private:
    int32_t share_;
    int64_t rest_, round_, error_;
};
