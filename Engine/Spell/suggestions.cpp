/*
 * Hands out one suggestion per call and keeps its place between calls under a lock. Each
 * dictionary first offers the word itself if it knows it, then the words it lists, and then the
 * next one has its turn.
 */
#include "Spell/suggestions.h"

namespace spell {

// A dictionary that knows the word suggests it first, and looks for others only when asked again.
bool Suggestions::next(std::u16string &suggestion)
{
    std::lock_guard lock(mutex_);
    for (; dictionary_ < dictionaries_->size(); ++dictionary_) {
        Dictionary &dictionary = *(*dictionaries_)[dictionary_].dictionary;
        if (!asked_) {
            asked_ = true;
            uint32_t verdict;
            bool suggests = dictionary.description().kind != CHK_KIND_USER;
            if (suggests && !dictionary.check(word_, verdict) && verdict > CHK_NOT_CHECKED) {
                suggestion = word_;
                return true;
            }
        }
        if (!listed_) {
            listed_ = true;
            words_ = dictionary.suggestions(word_);
            std::erase(words_, word_);
            next_ = 0;
        }
        if (next_ < words_.size()) {
            suggestion = words_[next_++];
            return true;
        }
        // Both flags describe the current dictionary, so they start anew for the next.
        asked_ = listed_ = false;
    }
    return false;
}

} // namespace spell
