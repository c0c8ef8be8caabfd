// Marks around what may be misread, as the host asked for: colours, and texts at these and other places.
#pragma once

#include <memory>
#include <string>

#include "Ground/temporary_file.h"
#include "output.h"

// The result file to convert: the given one, or a copy with marks that is removed with the object.
class MarkedResult {
public:
    // `texts` are OUTMARK's.
    MarkedResult(const std::string &resultFile, const OUTMARK &mark);

    ZOVERR status() const { return status_; }
    const std::string &name() const { return name_; }

private:
    std::string name_;
    std::unique_ptr<TemporaryFile> copy_;
    ZOVERR status_ = ZOV_OK;
};
