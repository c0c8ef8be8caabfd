// bench_books FOLDER: where book spreads are cut, on the pages that book_pages.py has set.
#include <cstdio>
#include <fstream>
#include <string>

#include "imf.h"
#include "imgapi.h"
#include "zovapi.h"

int main(int count, char **arguments)
{
    if (count != 2) {
        std::fputs("Usage: bench_books FOLDER\n", stderr);
        return 2;
    }
    ZovInit(0);
    const std::string folder = arguments[1] + std::string("/");
    std::ifstream truth(folder + "truth");
    int all = 0, wrong = 0;
    std::string name;
    for (int from, to; truth >> name >> from >> to; ++all) {
        HIMG page = nullptr;
        BOOKSPLIT split{-1, 0};
        ImfLoadPage((folder + name).c_str(), 0, &page);
        DetectBook(page, &split);
        ZovFreeImg(page);
        if (split.x >= from && split.x <= to)
            continue;
        ++wrong;
        std::printf("%s: cut at %d, not from %d to %d\n", name.c_str(), split.x, from, to);
    }
    std::printf("%d of %d wrong\n", wrong, all);
    return ZovQuit();
}
