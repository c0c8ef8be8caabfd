// Compound files: reading streams beside libgsf, and small updates that survive a crash beside SQLite blobs.
#include <filesystem>
#include <gsf/gsf.h>
#include <sqlite3.h>
#include <string>

#include "FileMan/Compound/cfb.h"
#include "rounds.h"

namespace {

const std::string FOLDER = std::filesystem::temp_directory_path();
constexpr int PAGES = 200, PAGE_BYTES = 100000;

std::u16string name_of(int number)
{
    const std::string digits = std::to_string(number);
    return u"page " + std::u16string(digits.begin(), digits.end());
}

void bench_reading()
{
    const std::string path = FOLDER + "/qv-bench.stg", text(PAGE_BYTES, 'x');
    {
        auto file = cfb::File::create(path);
        for (int i = 0; i < PAGES; ++i)
            file->root().create_stream(name_of(i)).write(0, text.data(), text.size());
        file->commit();
    }
    std::string buffer(PAGE_BYTES, 0);
    gsf_init();
    bench::compare(
        "all streams of 20 MB",
        [&] {
            const auto file = cfb::File::open(path);
            for (int i = 0; i < PAGES; ++i)
                file->root().stream(name_of(i)).read(0, buffer.data(), buffer.size());
        },
        [&] {
            GsfInput *input = gsf_input_stdio_new(path.c_str(), nullptr);
            GsfInfile *file = gsf_infile_msole_new(input, nullptr);
            for (int i = 0; i < PAGES; ++i) {
                GsfInput *stream = gsf_infile_child_by_name(file, ("page " + std::to_string(i)).c_str());
                gsf_input_read(stream, PAGE_BYTES, reinterpret_cast<guint8 *>(buffer.data()));
                g_object_unref(stream);
            }
            g_object_unref(file);
            g_object_unref(input);
        });
    std::filesystem::remove(path);
}

void bench_updates()
{
    constexpr int UPDATES = 1000, STREAMS = 50, BYTES = 600;
    const std::string path = FOLDER + "/qv-bench.stg", database = FOLDER + "/qv-bench.db", text(BYTES, 'y');
    auto file = cfb::File::create(path);
    for (int i = 0; i < STREAMS; ++i)
        file->root().create_stream(name_of(i)).write(0, text.data(), text.size());
    file->commit();

    sqlite3 *db = nullptr;
    sqlite3_open(database.c_str(), &db);
    sqlite3_exec(db, "PRAGMA synchronous=FULL; CREATE TABLE IF NOT EXISTS pages(id INTEGER PRIMARY KEY, data BLOB)",
                 nullptr, nullptr, nullptr);
    sqlite3_stmt *put = nullptr;
    sqlite3_prepare_v2(db, "INSERT OR REPLACE INTO pages VALUES(?, ?)", -1, &put, nullptr);
    bench::compare(
        "1000 small updates, each on the disk",
        [&] {
            for (int i = 0; i < UPDATES; ++i) {
                file->root().stream(name_of(i % STREAMS)).write(0, text.data(), text.size());
                file->commit();
            }
        },
        [&] {
            for (int i = 0; i < UPDATES; ++i) {
                sqlite3_bind_int(put, 1, i % STREAMS);
                sqlite3_bind_blob(put, 2, text.data(), BYTES, SQLITE_STATIC);
                sqlite3_step(put);
                sqlite3_reset(put);
            }
        },
        3);
    sqlite3_finalize(put);
    sqlite3_close(db);
    file.reset();
    std::filesystem::remove(path);
    std::filesystem::remove(database);
}

} // namespace

int main()
{
    bench_reading();
    bench_updates();
}
