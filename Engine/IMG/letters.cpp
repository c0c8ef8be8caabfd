// The recognised letters of an image: one block of the program allocator that grows and shrinks in steps of 1024.

#include <algorithm>
#include <cstring>
#include <utility>

#include "IMG/page_memory.h"
#include "IMG/registry.h"
#include "imgapi.h"

namespace {

constexpr int32_t STEP = 1024;

} // namespace

int32_t CImage::Attach(LETTER *letters, int32_t count)
{
    if (letters_ && letters_ != letters)
        ZovMemFree(letters_);
    letters_ = letters;
    letterCount_ = letterCapacity_ = letters ? count : 0;
    if (!letters) {
        memory_->zonesOfText.clear();
        memory_->textBeforeEdits.reset();
    }
    return 1;
}

LETTER *CImage::Detach(int32_t *count)
{
    *count = std::exchange(letterCount_, 0);
    letterCapacity_ = 0;
    return std::exchange(letters_, nullptr);
}

LETTER *CImage::GetText(int32_t *count) const
{
    *count = letterCount_;
    return letters_;
}

LETTER *CImage::InsertLetter(int32_t index, const LETTER *letter)
{
    if (index < 0 || index > letterCount_) {
        SetImgErrorCode(ZOV_PARAMETER);
        return nullptr;
    }
    const LETTER copy = *letter; // it may lie in this array
    if (letterCount_ >= letterCapacity_) {
        const int64_t capacity = (int64_t(letterCount_) / STEP + 1) * STEP;
        void *block = capacity > INT32_MAX ? nullptr
                      : letters_           ? ZovMemRealloc(letters_, capacity * sizeof(LETTER), ZOV_MEM_ZERO)
                                           : ZovMemAlloc(ZOV_MEM_ZERO, capacity * sizeof(LETTER));
        if (!block) {
            SetImgErrorCode(ZOV_NO_MEMORY);
            return nullptr;
        }
        letters_ = static_cast<LETTER *>(block);
        letterCapacity_ = int32_t(capacity);
    }
    std::memmove(letters_ + index + 1, letters_ + index, (letterCount_ - index) * sizeof(LETTER));
    letters_[index] = copy;
    ++letterCount_;
    return letters_;
}

LETTER *CImage::DeleteLetters(int32_t index, int32_t count)
{
    if (index < 0 || index >= letterCount_ || count < 0) {
        SetImgErrorCode(ZOV_PARAMETER);
        return nullptr;
    }
    count = std::min(count, letterCount_ - index);
    const int32_t behind = letterCount_ - index - count;
    std::memmove(letters_ + index, letters_ + index + count, behind * sizeof(LETTER));
    letterCount_ -= count;
    if (letterCapacity_ - letterCount_ > STEP) {
        const int32_t capacity = std::max(letterCapacity_ - STEP, 1);
        if (void *block = ZovMemRealloc(letters_, capacity * sizeof(LETTER), ZOV_MEM_PLAIN)) {
            letters_ = static_cast<LETTER *>(block);
            letterCapacity_ = capacity;
        }
    }
    return letters_;
}
