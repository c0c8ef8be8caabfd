// Spreads `large` items over `small` ones as evenly as possible: 10 over 3 gives 3, 4, 3.
#pragma once

#include <cstdint>

class Spread {
public:
    Spread(int32_t large, int32_t small)
        : m_share(large / small), m_rest(2 * int64_t{large % small}), m_round(2 * int64_t{small}), m_error(small) {}

    int32_t next()
    {
        m_error -= m_rest;
        if (m_error > 0)
            return m_share;
        m_error += m_round;
        return m_share + 1;
    }

private:
    int32_t m_share;
    int64_t m_rest, m_round, m_error;
};
