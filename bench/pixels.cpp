// Reducing an A4 page of 300 dpi, beside Image.reduce of Pillow (package python3-pil), which times itself.
#include "qvkit/pixels.h"

#include <cstdio>
#include <cstdlib>
#include <string>

#include "rounds.h"

namespace {

// Times reducing_paste on a page of random bytes against a Python child process that reduces a
// page of the same size. For each depth and factor, main keeps the best of ROUNDS runs, then lets
// peer run its script equally often, and prints both times with their ratio.
constexpr int WIDTH = 2480, HEIGHT = 3508, ROUNDS = 15;

// Gives the best time in milliseconds as the script prints it, so starting Python is not counted,
// or 0 if no number arrives. The script stands in double quotes for the shell and may itself hold
// only single ones.
double peer(int bits, int factor)
{
    const std::string script = "import time; from PIL import Image\n"
                               "page = Image.effect_noise((" +
                               std::to_string(WIDTH) + "," + std::to_string(HEIGHT) + "), 50).convert('" +
                               (bits == 8 ? "L" : "RGB") +
                               "')\n"
                               "def once():\n"
                               "    start = time.perf_counter(); page.reduce(" +
                               std::to_string(factor) +
                               "); return time.perf_counter() - start\n"
                               "print(1000 * min(once() for _ in range(" +
                               std::to_string(ROUNDS) + ")))";
    double time = 0;
    std::FILE *const output = popen(("/usr/bin/python3 -c \"" + script + "\"").c_str(), "r");
    // popen starts a shell and succeeds even without Python; a missing package shows only as
    // output that is no number.
    if (!output || std::fscanf(output, "%lf", &time) != 1)
        std::puts("python3-pil is missing");
    if (output)
        pclose(output);
    return time;
}

} // namespace

int main()
{
    for (const int bits : {8, 24})
        for (const int factor : {2, 3, 4, 5, 8}) {
            PIXELS page, small;
            page.allocate(WIDTH, HEIGHT, bits, 300, 300, true);
            for (int y = 0; y < HEIGHT; ++y)
                for (int x = 0; x < page.bytes_per_line(); ++x)
                    page.image_data(0, y)[x] = uint8_t(std::rand());
            double ours = 1e30;
            // The target is allocated inside the clock, so that cost counts as ours. Its size is
            // rounded down: 2480 by 3 gives 826.
            for (int round = 0; round < ROUNDS; ++round)
                ours = std::min(ours, bench::milliseconds([&] {
                                    PIXELS fresh;
                                    fresh.allocate(WIDTH / factor, HEIGHT / factor, bits, 75, 75, true);
                                    fresh.reducing_paste(factor, 0, 0, &page, 0, 0, WIDTH, HEIGHT, 0);
                                }));
            const double theirs = peer(bits, factor);
            std::printf("%2d bits, by %d: %7.2f ms  peer %7.2f ms  %5.2f times as fast\n", bits, factor, ours, theirs,
                        theirs / ours);
        }
}
