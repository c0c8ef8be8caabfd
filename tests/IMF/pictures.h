// Pictures for comparing image files with what other programs make of them.
#pragma once

#include <cmath>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <memory>
#include <string>
#include <vector>

#include "img.h"
#include "imgapi.h"

// Samples of 0 to 255: one a pixel, or three where `channels` is 3. Black-and-white pictures hold 0 and 255.
struct Picture {
    int width = 0, height = 0, channels = 1;
    std::vector<uint8_t> samples;

    uint8_t &at(int x, int y, int c = 0)
    {
        return samples[(size_t(y) * size_t(width) + size_t(x)) * size_t(channels) + size_t(c)];
    }
    uint8_t at(int x, int y, int c = 0) const { return const_cast<Picture *>(this)->at(x, y, c); }
    bool operator==(const Picture &) const = default;

    Picture colored() const
    {
        Picture out = {width, height, 3, {}};
        for (const uint8_t sample : samples)
            out.samples.insert(out.samples.end(), channels == 3 ? 1 : 3, sample);
        return out;
    }
};

enum class Kind { Print, Sixteen, Grey, Color };

// Lines of strokes and blank paper, as on a printed page; the other kinds add soft and noisy tones.
inline Picture drawn(Kind kind, int width, int height)
{
    Picture picture = {width, height, kind == Kind::Color ? 3 : 1, {}};
    picture.samples.resize(size_t(width) * size_t(height) * size_t(picture.channels), 255);
    uint32_t noise = 12345;
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            noise = noise * 1664525 + 1013904223;
            const bool ink = y % 40 < 24 && x > 20 && x < width - 9 && (x * 7 / (5 + y / 40 % 6) + y / 3) % 9 < 3;
            const bool picturePart = y > height / 2 && x > width / 2;
            for (int c = 0; c < picture.channels; ++c) {
                int value = ink ? 0 : 255;
                if (picturePart)
                    value = (x * (3 + c) + y * 2) / 5 % 256 ^ int(noise >> 28);
                if (kind == Kind::Print)
                    value = picturePart ? (noise >> 30 ? 255 : 0) : value;
                if (kind == Kind::Sixteen)
                    value = value / 17 * 17;
                picture.at(x, y, c) = uint8_t(value);
            }
        }
    return picture;
}

inline void write_pnm(const Picture &picture, const std::string &path)
{
    std::ofstream file(path, std::ios::binary);
    file << (picture.channels == 3 ? "P6\n" : "P5\n") << picture.width << ' ' << picture.height << "\n255\n";
    file.write(reinterpret_cast<const char *>(picture.samples.data()), std::streamsize(picture.samples.size()));
}

inline Picture read_pnm(const std::string &path)
{
    std::ifstream file(path, std::ios::binary);
    std::string kind;
    Picture picture;
    int most = 1;
    const auto number = [&](int &value) {
        while ((file >> std::ws).peek() == '#')
            file.ignore(10000, '\n');
        file >> value;
    };
    file >> kind;
    number(picture.width);
    number(picture.height);
    if (kind != "P4")
        number(most);
    file.get();
    picture.channels = kind == "P6" ? 3 : 1;
    picture.samples.resize(size_t(picture.width) * size_t(picture.height) * size_t(picture.channels));
    if (kind == "P4") {
        std::vector<char> row(size_t(picture.width + 7) / 8);
        for (int y = 0; y < picture.height; ++y) {
            file.read(row.data(), std::streamsize(row.size()));
            for (int x = 0; x < picture.width; ++x)
                picture.at(x, y) = row[size_t(x / 8)] >> (~x & 7) & 1 ? 0 : 255;
        }
    } else {
        file.read(reinterpret_cast<char *>(picture.samples.data()), std::streamsize(picture.samples.size()));
        for (uint8_t &sample : picture.samples)
            sample = uint8_t(sample * 255 / most);
    }
    return picture;
}

// Root mean square over all samples: 0 only for the same picture, 256 for one of another size.
inline double difference(const Picture &first, const Picture &second)
{
    const Picture a = first.colored(), b = second.colored();
    if (a.width != b.width || a.height != b.height)
        return 256;
    double sum = 0;
    for (size_t i = 0; i < a.samples.size(); ++i)
        sum += (a.samples[i] - b.samples[i]) * (a.samples[i] - b.samples[i]);
    return std::sqrt(sum / double(a.samples.size()));
}

struct FreeImage {
    void operator()(HIMG image) const { ImgFree(image); }
};
using Image = std::unique_ptr<tagZOVIMGSTRUCT, FreeImage>;

inline Picture picture_of(HIMG handle)
{
    CImage &image = *CImage::CheckHandle(handle);
    const BitmapLock lock(&image);
    const int depth = image.BitsPerPixel();
    const uint8_t *palette = image.GetPaletteAddress();
    Picture picture = {image.Width(), image.Height(), depth == 24 || palette ? 3 : 1, {}};
    for (int y = 0; y < picture.height; ++y) {
        const uint8_t *line = image.GetLineAddress(y);
        for (int x = 0; x < picture.width; ++x) {
            if (depth == 24)
                picture.samples.insert(picture.samples.end(), line + 3 * x, line + 3 * x + 3);
            else if (palette)
                picture.samples.insert(picture.samples.end(), palette + 3 * line[x], palette + 3 * line[x] + 3);
            else
                picture.samples.push_back(uint8_t(depth == 8   ? line[x]
                                                  : depth == 4 ? (line[x / 2] >> (x & 1 ? 0 : 4) & 15) * 17
                                                  : line[x / 8] >> (~x & 7) & 1 ? 0
                                                                                : 255));
        }
    }
    return picture;
}

inline Image image_of(const Picture &picture, int depth, int resolution = 300)
{
    HIMG handle = nullptr;
    ImgNew(picture.width, picture.height, resolution, resolution, uint16_t(depth), &handle);
    CImage &image = *CImage::CheckHandle(handle);
    const BitmapLock lock(&image);
    for (int y = 0; y < picture.height; ++y) {
        uint8_t *line = image.GetLineAddress(y);
        for (int x = 0; x < picture.width; ++x)
            for (int c = 0; c < picture.channels; ++c) {
                const uint8_t value = picture.at(x, y, c);
                if (depth >= 8)
                    line[x * picture.channels + c] = value;
                else if (depth == 4)
                    line[x / 2] |= uint8_t(value / 17 << (x & 1 ? 0 : 4));
                else if (!value)
                    line[x / 8] |= uint8_t(128 >> (x & 7));
            }
    }
    return Image(handle);
}

// A folder of its own for the files of one test, which goes with it.
class Folder {
public:
    Folder()
    {
        std::string name = (std::filesystem::temp_directory_path() / "imf-XXXXXX").string();
        path_ = mkdtemp(name.data());
    }
    ~Folder() { std::filesystem::remove_all(path_); }

    std::string operator/(const std::string &name) const { return path_ + "/" + name; }
    // Runs a command in the folder; false when it fails.
    bool run(const std::string &command) const
    {
        return std::system(("cd " + path_ + " && { " + command + " ; } >log 2>&1").c_str()) == 0;
    }

private:
    std::string path_;
};
