// The records of a batch, one after the other.
#pragma once

#include <cstring>
#include <span>
#include <string>

#include "viewer_abi.h"

// A view into the batch, not a copy, so it must not outlive that memory. take moves a cursor over
// the fields, which have to be asked for in their order; rest and text start at the cursor and do
// not move it.
class Record {
public:
    // Moves behind the record; one that does not fit ends the batch.
    explicit Record(std::span<const uint8_t> &batch) : bytes_(batch.first(std::min(batch.size(), length(batch))))
    {
        batch = batch.subspan(bytes_.size());
        window = take<uint32_t>();
        operation = VIEWER_OPERATION(take<uint32_t>());
        if (has_length(operation))
            take<uint32_t>();
    }

    // 0 behind the end.
    template <class Word>
    Word take()
    {
        Word word{};
        // With 3 bytes left, a word of 4 gives 0 and the cursor goes to the end.
        if (bytes_.size() - at_ >= sizeof word)
            std::memcpy(&word, &bytes_[at_], sizeof word);
        at_ = std::min(at_ + sizeof word, bytes_.size());
        return word;
    }
    std::span<const uint8_t> rest() const { return bytes_.subspan(at_); }
    std::string text() const
    {
        const auto *const start = reinterpret_cast<const char *>(rest().data());
        return std::string(start, strnlen(start, rest().size()));
    }

    uint32_t window;
    VIEWER_OPERATION operation;

private:
    static bool has_length(uint32_t operation)
    {
        return operation == VIEW_CREATE || operation == VIEW_CREATE_TEXT || operation == VIEW_CLONE ||
               operation == VIEW_TEXT_FONT || (operation >= VIEW_POLYGON && operation <= VIEW_WRITE_WIDE) ||
               operation == VIEW_IMAGE_LINE;
    }
    static size_t length(std::span<const uint8_t> batch)
    {
        uint32_t words[3] = {};
        // Words that the batch is too short for stay 0.
        std::memcpy(words, batch.data(), std::min(batch.size(), sizeof words));
        switch (words[1]) {
        case VIEW_DESTROY:
        case VIEW_CLEAR:
        case VIEW_UPDATE: return 8;
        case VIEW_SCROLL: return 20;
        case VIEW_MOVE:
        case VIEW_DRAW: return 16;
        case VIEW_ZOOM:
        case VIEW_RECTANGLE:
        case VIEW_ELLIPSE: return 24;
        case VIEW_IMAGE: return 60;
        // A stated length counts from the start of the record and includes its 12 bytes of head; 0
        // is raised to 12, so that the batch always moves on.
        default: return has_length(words[1]) ? std::max(words[2], 12u) : 12;
        }
    }

    std::span<const uint8_t> bytes_;
    size_t at_ = 0;
};
