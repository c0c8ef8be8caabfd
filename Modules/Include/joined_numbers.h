/* Numbers that are found to belong together, for the library and its modules: the runs of a blob, the letters of a line. */
#ifndef JOINED_NUMBERS_H
#define JOINED_NUMBERS_H

#ifdef __cplusplus
#include <algorithm>
#include <cstdint>
#include <vector>

class JoinedNumbers {
public:
    static constexpr uint32_t NONE = UINT32_MAX;

    explicit JoinedNumbers(size_t count = 0)
    {
        while (parent_.size() < count)
            add();
    }

    /* The next number, on its own. */
    uint32_t add()
    {
        parent_.push_back(uint32_t(parent_.size()));
        return parent_.back();
    }
    /* The number that stands for all that belong together: the smallest. */
    uint32_t find(uint32_t i)
    {
        while (parent_[i] != i)
            i = parent_[i] = parent_[parent_[i]];
        return i;
    }
    /* Answers the number that no longer stands for itself; NONE when they belonged together already. */
    uint32_t join(uint32_t a, uint32_t b)
    {
        a = find(a);
        b = find(b);
        if (a == b)
            return NONE;
        parent_[std::max(a, b)] = std::min(a, b);
        return std::max(a, b);
    }

    size_t count() const { return parent_.size(); }

private:
    std::vector<uint32_t> parent_;
};

#endif
#endif
