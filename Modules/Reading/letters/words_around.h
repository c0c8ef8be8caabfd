// What the words around one tell of it, where it may be a number, an initial or a Roman numeral.
#pragma once

#include <functional>

#include "letters/spellings.h"
#include "print/zones.h"

namespace reading {

void for_each_word(const ReadLine &line, const std::function<void(size_t first, size_t end)> &visit);

class WordsAround {
public:
    WordsAround(const Bitmap &page, const ReadZone &zone) : page_(page), zone_(zone) {}

    // The word from one letter of a line to another. `last` comes before it in the zone, null: nothing.
    Word see(const ReadLine &line, size_t first, size_t end, const ReadLetter *last) const;

private:
    void for_each_in_column(const ReadLine &line, size_t first, size_t end,
                            const std::function<void(const std::u16string &text)> &visit) const;
    bool is_code(const ReadLine &line, size_t first, size_t end) const;
    Kind kind_of_column(const ReadLine &line, size_t first, size_t end) const;
    bool has_dot(const ReadLetter &letter) const;
    bool is_numeral(const ReadLine &line, size_t first, size_t end, const Word &word, const ReadLetter *last) const;

    const Bitmap &page_;
    const ReadZone &zone_;
};

} // namespace reading
