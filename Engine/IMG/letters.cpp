// The recognised letters of an image: one block of the program allocator that grows and shrinks in steps of 1024.

#include <algorithm>
#include <cstring>
#include <utility>

#include "IMG/registry.h"
#include "imgapi.h"

namespace {

constexpr int32_t Step = 1024;

} // namespace

int32_t CImage::Attach(LETTER *letters, int32_t count)
{
    if (m_letters && m_letters != letters)
        ZovMemFree(m_letters);
    m_letters = letters;
    m_letterCount = m_letterCapacity = letters ? count : 0;
    return 1;
}

LETTER *CImage::Detach(int32_t *count)
{
    *count = std::exchange(m_letterCount, 0);
    m_letterCapacity = 0;
    return std::exchange(m_letters, nullptr);
}

LETTER *CImage::GetText(int32_t *count) const
{
    *count = m_letterCount;
    return m_letters;
}

LETTER *CImage::InsertLetter(int32_t index, const LETTER *letter)
{
    if (index < 0 || index > m_letterCount) {
        SetImgErrorCode(ZOV_PARAMETER);
        return nullptr;
    }
    const LETTER copy = *letter; // it may lie in this array
    if (m_letterCount >= m_letterCapacity) {
        const int64_t capacity = (int64_t(m_letterCount) / Step + 1) * Step;
        void *block = capacity > INT32_MAX ? nullptr
                      : m_letters          ? ZovMemRealloc(m_letters, capacity * sizeof(LETTER), ZOV_MEM_ZERO)
                                           : ZovMemAlloc(ZOV_MEM_ZERO, capacity * sizeof(LETTER));
        if (!block) {
            SetImgErrorCode(ZOV_NO_MEMORY);
            return nullptr;
        }
        m_letters = static_cast<LETTER *>(block);
        m_letterCapacity = int32_t(capacity);
    }
    std::memmove(m_letters + index + 1, m_letters + index, (m_letterCount - index) * sizeof(LETTER));
    m_letters[index] = copy;
    ++m_letterCount;
    return m_letters;
}

LETTER *CImage::DeleteLetters(int32_t index, int32_t count)
{
    if (index < 0 || index >= m_letterCount || count < 0) {
        SetImgErrorCode(ZOV_PARAMETER);
        return nullptr;
    }
    count = std::min(count, m_letterCount - index);
    const int32_t behind = m_letterCount - index - count;
    std::memmove(m_letters + index, m_letters + index + count, behind * sizeof(LETTER));
    m_letterCount -= count;
    if (m_letterCapacity - m_letterCount > Step) {
        const int32_t capacity = std::max(m_letterCapacity - Step, 1);
        if (void *block = ZovMemRealloc(m_letters, capacity * sizeof(LETTER), ZOV_MEM_PLAIN)) {
            m_letters = static_cast<LETTER *>(block);
            m_letterCapacity = capacity;
        }
    }
    return m_letters;
}
