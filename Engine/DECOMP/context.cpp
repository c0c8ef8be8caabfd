// Life of a decomposition's state.
#include "DECOMP/context.h"

#include "DECOMP/real_pages/column_pairs.h"
#include "img.h"

namespace decomp {

Context::Context() : blocks(RECORD_COUNT) {}

Context::Context(const Context &) = default;
Context &Context::operator=(Context &&) = default;
Context::~Context() = default;

Context::Tables::~Tables()
{
    for (CTable *table : *this)
        ImgDeleteTable(table);
}

CTable *Context::NewTable(int width, int height, int cells)
{
    tables_.reserve(tables_.size() + 1);
    const SIZE size = {width, height}, resolution = {xres, yres};
    CTable *table = ImgNewTable(&size, &resolution, cells);
    if (table)
        tables_.push_back(table);
    return table;
}

CTable *Context::GiveTable(CTable *table)
{
    std::erase(tables_, table);
    return table;
}

} // namespace decomp
