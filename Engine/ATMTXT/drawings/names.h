// The words around drawings: running text, which belongs to none, and names and numbers, which may belong to a chart.
#pragma once

#include "ATMTXT/drawings/drawn_pictures.h"
#include "ATMTXT/page.h"
#include "rects.h"

namespace atm {

class Names {
public:
    Names(const Page &page, const DrawnPictures &pictures);

    // Whether a picture is a chart, a plan or a map: by its shades, or by the names around it. A dark column down the whole sheet is
    // a sidebar, also where a bar stands for each skill.
    bool tell_drawing(const RECT &picture, const DrawnPictures &pictures) const
    {
        return !is_sidebar(picture) && (pictures.is_drawn(picture) || are_around(picture));
    }

    struct Count {
        int letters = 0;
        int apart = 0, numbers = 0; // surely read; what is set in lines below each other is an address or a caption
        int beside = 0, unread = 0; // the drawing
    };
    Count count_in(const RECT &block, const RECT &drawing) const;

    // Whether marks of several shades stand before those beside a drawing. Those of a photograph are no letters of other words.
    bool have_legend(const RECT &block, const RECT &drawing, const DrawnPictures &pictures,
                     bool isPhotograph = false) const;

    // Whether the rows of a list stand beside a picture, each with several fields.
    bool are_rows_beside(const RECT &picture) const;

    bool are_read_in(const RECT &table) const;

    // With the words right beside it that were not read, as handwriting: they are to be seen as they are.
    RECT with_unread(RECT drawing) const;

    // Lines of text with their ends and headings.
    const std::vector<RECT> &texts() const { return texts_; }
    bool is_on_text(const RECT &drawing) const; // that is sure to be text

    // The ends of texts that a drawing reaches around, as a signature does around a name, and what begins where they do.
    std::vector<RECT> ends_in(const RECT &drawing) const;

    std::vector<RECT> names() const;
    std::vector<RECT> phrases() const; // several words that may be a caption, or the name of an axis

private:
    struct Name {
        RECT rect{}, word{};         // without a mark before it
        int letters = 0, unsure = 0; // of them
        bool isNumber = false, isPhrase = false;
        bool hasNeighbours = false; // in its line
        bool isRead = false;        // surely
    };

    bool is_sidebar(const RECT &picture) const
    {
        return 10 * Height(picture) > 9 * sheet_.cy && 2 * Width(picture) < sheet_.cx;
    }
    bool are_around(const RECT &picture) const;
    void take_ends_of_text(int height);
    bool stands_apart(const Name &name) const;

    const int inch_;
    const SIZE sheet_;
    std::vector<Name> names_{}, ends_{}; // the ends are among the texts, too
    std::vector<RECT> texts_{};
    size_t sure_ = 0; // of them
};

} // namespace atm
