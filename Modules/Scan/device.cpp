#include "device.h"

#include <algorithm>

using namespace std::chrono_literals;

namespace {

void describe(const Shape &shape, uint32_t linesPerCall, ScanImageDescriptor &image)
{
    image.resolution = shape.resolution;
    image.pixelsPerLine = shape.width;
    image.bytesPerLine = shape.lineBytes;
    image.lines = shape.lines;
    image.bitsPerSample = shape.depth;
    image.samplesPerPixel = shape.samples;
    image.pixelType = shape.samples == 3 ? VSC_COLOR : shape.depth == 1 ? VSC_BLACK_WHITE : VSC_GREY;
    image.bufferSize = std::clamp(linesPerCall, 1u, std::max(shape.lines, 1u)) * shape.lineBytes;
}

} // namespace

ScannerProgram &Device::program()
{
    if (program_ && program_->is_ready())
        return *program_;
    program_ = nullptr; // before another one starts: it may hold the device
    auto fresh = std::make_unique<ScannerProgram>();
    set_again(*fresh);
    program_ = std::move(fresh);
    return *program_;
}

// What a device refuses now it took when something else was set that has changed since.
void Device::set_again(ScannerProgram &program) const
{
    for (const Request &setting : settings_) {
        try {
            program.ask(setting);
        } catch (const Failure &failure) {
            if (failure.code != VSC_REFUSED)
                throw;
        }
    }
}

void Device::close()
{
    try {
        if (program_ && program_->is_ready())
            program_->ask({Ask::CLOSE}, 10s);
    } catch (const Failure &) { // it ends all the same
    }
    program_ = nullptr;
    settings_ = std::vector<Request>();
}

Reply Device::ask(const Request &request)
{
    if (request.what == Ask::OPEN)
        settings_.clear();
    else if (!is_open())
        throw Failure(VSC_NO_DEVICE);
    Reply reply = program().ask(request);
    if (request.what == Ask::OPEN)
        settings_ = {{Ask::OPEN, 0, 0, reply.text}};
    else if (request.what == Ask::OPTION || (request.what == Ask::SET && request.id != VSC_RESET))
        remember(request);
    return reply;
}

void Device::remember(const Request &setting)
{
    std::erase_if(settings_, [&](const Request &old) { return old.what == Ask::SET && old.id == setting.id; });
    settings_.push_back(setting);
}

void Device::scan(ScanImageDescriptor &image, uint32_t linesPerCall, VSC_LINE_CALLBACK callback)
{
    if (!is_open())
        throw Failure(VSC_NO_DEVICE);
    const auto tell = [&](uint32_t total, uint32_t done, uint32_t lines) {
        if (const uint32_t answer = callback(&image, total, done, lines); answer != VSC_OK)
            throw Failure(VSC_CODE(answer));
    };
    const auto wait = [&] { tell(UINT32_MAX, 0, 0); };

    ScannerProgram &from = program();
    try {
        const Shape shape = from.start_page(wait);
        describe(shape, linesPerCall, image);
        tell(shape.lines, 0, 0);
        if (!image.buffer)
            throw Failure(VSC_NO_MEMORY);
        for (uint32_t done = 0; done < shape.lines;) {
            const uint32_t lines = std::min(std::max(linesPerCall, 1u), shape.lines - done);
            from.read_page(image.buffer, size_t(lines) * shape.lineBytes, wait);
            done += lines;
            tell(shape.lines, done, lines);
        }
        from.end_page(wait);
        tell(shape.lines, std::max(shape.lines, 1u), 0);
    } catch (...) {
        from.stop_page();
        throw;
    }
}
