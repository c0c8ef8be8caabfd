#include "Spell/suggestions.h"

namespace spell {

// A dictionary that knows the word suggests it first, and looks for others only when asked again.
bool Suggestions::next(std::u16string &suggestion)
{
    std::lock_guard lock(m_mutex);
    for (; m_dictionary < m_dictionaries->size(); ++m_dictionary) {
        Dictionary &dictionary = *(*m_dictionaries)[m_dictionary].dictionary;
        if (!m_asked) {
            m_asked = true;
            uint32_t verdict;
            if (!dictionary.check(m_word, verdict) && verdict > CHK_NOT_CHECKED) {
                suggestion = m_word;
                return true;
            }
        }
        if (!m_listed) {
            m_listed = true;
            m_words = dictionary.suggestions(m_word);
            std::erase(m_words, m_word);
            m_next = 0;
        }
        if (m_next < m_words.size()) {
            suggestion = m_words[m_next++];
            return true;
        }
        m_asked = m_listed = false;
    }
    return false;
}

} // namespace spell
