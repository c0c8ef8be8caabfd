// Files of office programs that no library writes: the programs themselves make them from files of ours.
//
//   .doc   LibreOffice ("soffice") from RTF, in 5 to 10 s
//   .xls   Gnumeric ("ssconvert") from our spreadsheet, in less than 1 s
//
// Every run has a folder of its own, also for the program's settings and temporary files, so that hosts do not wait for
// each other; nothing of it stays, and the program ends with the host. 2571 with the program's path: it is missing, or
// ended without a whole document.
#pragma once

#include <chrono>

#include "writers.h"

struct OfficeProgram {
    std::string path;
    const char *source;                 // name of the file it reads
    const char *result;                 // and of the one it makes
    std::vector<std::string> arguments; // FOLDER stands for the folder of the run, as an address
    bool (*is_whole)(const std::string &result);
    int restart = 0; // the exit code with which it asks to be started again
    std::chrono::seconds time{180};
    std::vector<std::string> variables{}; // "NAME=value"
};

enum class ExcelFormat { EXCEL_5, EXCEL_97 };

OfficeProgram word_program();
// `language` as systems name them, such as "ru_RU": Excel 5.0 knows only the letters of its code page.
OfficeProgram excel_program(ExcelFormat format, const std::string &language = "en_US");

// Their paths when they are not there, else nothing.
std::string missing_word_program();
std::string missing_excel_program();

// `write` makes the source. `progress` is asked all the time, with percents from `from` on.
ZOVERR write_with(const OfficeProgram &program, const char *name, const std::function<void(const Output &)> &write,
                  CONV_PROGRESS progress = nullptr, int from = 0);
