// Setting and reading any parameter by its name.

#include <cstdlib>
#include <cstring>

#include "Base/value_text.h"

extern const char *const STR_SMALL_MEMORY = "!Small Memory!";

bool set_value(const char *name, const char *text, unsigned length)
{
    if (INT_THRESHOLD *number = INT_THRESHOLD::find_by_name(name, length))
        return number->set_value(text);
    if (FLOAT_THRESHOLD *number = FLOAT_THRESHOLD::find_by_name(name, length))
        return number->set_value(text);
    if (ARRAY_THRESHOLD *array = ARRAY_THRESHOLD::find_by_name(name, length))
        return array->set_value(text);
    if (ARRAY_LIST_THRESHOLD *list = ARRAY_LIST_THRESHOLD::find_by_name(name, length))
        return list->add_value(text);

    unsigned index = 0;
    ARRAY_THRESHOLD *set = ARRAY_THRESHOLD::find_by_set(name, index, length);
    INT_THRESHOLD flag(nullptr, 0, nullptr, bool_);
    if (!set || !flag.set_value(text))
        return false;
    set->set_int(int(index), flag);
    return true;
}

char *get_value(const char *name)
{
    if (INT_THRESHOLD *number = INT_THRESHOLD::find_by_name(name))
        return number->get_value();
    if (FLOAT_THRESHOLD *number = FLOAT_THRESHOLD::find_by_name(name))
        return number->get_value();
    if (ARRAY_THRESHOLD *array = ARRAY_THRESHOLD::find_by_name(name))
        return array->get_value();

    unsigned index = 0;
    ARRAY_THRESHOLD *set = ARRAY_THRESHOLD::find_by_set(name, index);
    return set ? INT_THRESHOLD(nullptr, set->get_int(int(index)), nullptr, bool_).get_value() : nullptr;
}

void free_value(void *text)
{
    if (text != STR_SMALL_MEMORY)
        std::free(text);
}

ARRAY_LIST *get_list(const char *name)
{
    ARRAY_LIST_THRESHOLD *list = ARRAY_LIST_THRESHOLD::find_by_name(name);
    return list ? list->operator&() : nullptr;
}

bool clear_list(const char *name)
{
    ARRAY_LIST_THRESHOLD *list = ARRAY_LIST_THRESHOLD::find_by_name(name);
    if (list)
        list->clear();
    return list != nullptr;
}

void default_settings()
{
    INT_THRESHOLD::global_call([](INT_THRESHOLD *number) { number->set_value(""); });
    FLOAT_THRESHOLD::global_call([](FLOAT_THRESHOLD *number) { number->set_value(""); });
    ARRAY_THRESHOLD::global_call([](ARRAY_THRESHOLD *array) { array->set_value(""); });
    ARRAY_LIST_THRESHOLD::global_call([](ARRAY_LIST_THRESHOLD *list) { list->clear(); });
}

int approximately_equal(float a, float b, float factor) { return b * factor >= a && a * factor >= b; }

int approximately_equal(int32_t a, int32_t b, float factor)
{
    return float(b) * factor >= float(a) && float(a) * factor >= float(b);
}
