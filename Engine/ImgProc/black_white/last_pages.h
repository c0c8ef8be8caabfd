// What was found on the last pages is kept: several steps ask for it.
#pragma once

#include <algorithm>
#include <array>
#include <memory>

#include "Platform/locks.h"

// `Key` says all that the answer depends on: the `pixels` of the page, 0 where they cannot be read, and settings.
template <class Key, class Answer>
class LastPages {
public:
    // `find` runs without the lock, and may be stopped.
    template <class Find>
    std::shared_ptr<Answer> get(const Key &key, Find find)
    {
        {
            const std::lock_guard lock(mutex_);
            for (const Page &page : pages_)
                if (key.pixels && page.answer && page.key == key)
                    return page.answer;
        }
        const std::shared_ptr<Answer> answer = find();
        const std::lock_guard lock(mutex_);
        std::rotate(pages_.begin(), pages_.end() - 1, pages_.end());
        pages_.front() = {key, answer};
        return answer;
    }

private:
    struct Page {
        Key key{};
        std::shared_ptr<Answer> answer{};
    };

    platform::Mutex mutex_;
    std::array<Page, 3> pages_; // while one is read, the next two may be laid out
};
