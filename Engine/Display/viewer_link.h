// The line to the viewer program, which starts with the first record.
//
//   Record record(window, VIEW_MOVE);
//   record.add(x).add(y);
//   if (ViewerLink::instance().add(record)) ...
//   ViewerLink::instance().send(ViewerLink::AT_ONCE);
//
// Records gather in a block that goes to the viewer when it is full or sent. Without a viewer, or after it has ended, all
// calls answer false at once. Any thread may call.
#pragma once

#include <algorithm>
#include <cstring>
#include <memory>
#include <mutex>
#include <string_view>
#include <vector>

#include "Platform/companion.h"
#include "Platform/locks.h"
#include "viewer_abi.h"

class Record {
public:
    Record(uint32_t window, VIEWER_OPERATION operation) { add(window).add(uint32_t(operation)); }

    template <class Word>
    Record &add(Word word)
    {
        static_assert(sizeof(Word) == 4);
        return add(&word, 4);
    }
    Record &add(const void *bytes, size_t count)
    {
        const size_t end = bytes_.size();
        bytes_.resize(end + count);
        std::copy_n(static_cast<const uint8_t *>(bytes), count, bytes_.data() + end);
        return *this;
    }
    // The record's own length, known when it is complete.
    Record &add_length()
    {
        hasLength_ = true;
        return add(0);
    }
    // With its end, as the last field.
    template <class Letter>
    Record &add_text(std::basic_string_view<Letter> text)
    {
        const Letter end = 0;
        return add(text.data(), text.size() * sizeof(Letter)).add(&end, sizeof end);
    }

    const std::vector<uint8_t> &complete()
    {
        bytes_.resize((bytes_.size() + 3) / 4 * 4);
        const auto length = uint32_t(bytes_.size());
        if (hasLength_)
            std::memcpy(&bytes_[8], &length, 4);
        return bytes_;
    }

private:
    std::vector<uint8_t> bytes_;
    bool hasLength_ = false;
};

class ViewerLink {
public:
    static ViewerLink &instance();

    // False also for a record that is longer than the block.
    bool add(Record &record);
    enum Wait { AT_ONCE, UNTIL_TAKEN };
    bool send(Wait wait);
    // The viewer's number for the new window; 0 when there is none.
    uint32_t create(Record &record);

private:
    using Companion = platform::Companion;

    VIEWER_BLOCK &block() { return *static_cast<VIEWER_BLOCK *>(viewer_->memory()); }
    bool is_on();
    bool start();
    bool put(Record &record);
    bool post();
    bool finish_batch();
    void give_up();
    static void receive(std::shared_ptr<Companion> viewer);

    platform::Mutex mutex_;
    bool isTried_ = false;
    std::shared_ptr<Companion> viewer_; // shared with the thread that receives events
};
