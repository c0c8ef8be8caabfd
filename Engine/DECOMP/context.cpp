// Life of a decomposition's state.
#include "DECOMP/context.h"

#include "img.h"

namespace decomp {

Context::Context() : blocks(RecordCount) {}

Context::~Context()
{
    for (CTable *table : m_tables)
        ImgDeleteTable(table);
}

CTable *Context::NewTable(int width, int height, int cells)
{
    m_tables.reserve(m_tables.size() + 1);
    const SIZE size = {width, height}, resolution = {xres, yres};
    CTable *table = ImgNewTable(&size, &resolution, cells);
    if (table)
        m_tables.push_back(table);
    return table;
}

CTable *Context::GiveTable(CTable *table)
{
    std::erase(m_tables, table);
    return table;
}

} // namespace decomp
