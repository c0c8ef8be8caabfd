// Loading the models without the library's table of look-alike characters.
#pragma once

namespace reading {

// Engines that this thread makes while one of these lives go without the table.
class NoLookAlikes {
public:
    NoLookAlikes();
    ~NoLookAlikes();
    NoLookAlikes(const NoLookAlikes &) = delete;
    NoLookAlikes &operator=(const NoLookAlikes &) = delete;
};

} // namespace reading
