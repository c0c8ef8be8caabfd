// The registries and callbacks that all classes of parameters share.

#include <cstring>

#include "qvkit/baselib.h"
#include "qvkit/params.h"

template <class Function>
void *THR_CB_ELT<Function>::operator new(size_t size)
{
    return alloc_small(int(size), "THR_CB_ELT");
}

template <class Function>
void THR_CB_ELT<Function>::operator delete(void *element)
{
    free_small(element, sizeof(THR_CB_ELT), "THR_CB_ELT");
}

template <class P, class F>
P *THRESHOLD<P, F>::start = nullptr;
template <class P, class F>
THR_CB_ELT<F> *THRESHOLD<P, F>::global_callbacks = nullptr;
template <class P, class F>
THR_CB_ELT<F> *THRESHOLD<P, F>::global_calllasts = nullptr;

template <class P, class F>
THRESHOLD<P, F>::THRESHOLD(const char *name, const char *comment, const char *type)
    : name_(name), comment_(comment), type_(type), global_(name && name[0] == '_')
{
    if (global_)
        ++name_;
    next_ = start;
    start = self();
}

template <class P, class F>
THRESHOLD<P, F>::THRESHOLD(const THRESHOLD &other)
    : name_(other.name_), m_type_name(other.m_type_name), extracted_(other.extracted_), comment_(other.comment_),
      type_(other.type_), global_(other.global_), watch_(other.watch_)
{
}

template <class P, class F>
THRESHOLD<P, F> &THRESHOLD<P, F>::operator=(const THRESHOLD &other)
{
    name_ = other.name_;
    m_type_name = other.m_type_name;
    extracted_ = other.extracted_;
    comment_ = other.comment_;
    type_ = other.type_;
    global_ = other.global_;
    watch_ = other.watch_;
    return *this;
}

template <class P, class F>
THRESHOLD<P, F>::~THRESHOLD()
{
    P **link = &start;
    while (*link && *link != self())
        link = &static_cast<THRESHOLD *>(*link)->next_;
    if (*link) {
        call(global_calllasts, self());
        *link = next_;
    }
    while (THR_CB_ELT<F> *element = callbacks_) {
        callbacks_ = element->next;
        delete element;
    }
}

template <class P, class F>
void THRESHOLD<P, F>::call(THR_CB_ELT<F> *list, P *parameter)
{
    while (list) {
        THR_CB_ELT<F> *const next = list->next; // a callback may remove itself
        list->function(parameter);
        list = next;
    }
}

template <class P, class F>
void THRESHOLD<P, F>::remove(THR_CB_ELT<F> *&list, F function)
{
    for (THR_CB_ELT<F> **link = &list; *link; link = &(*link)->next) {
        if ((*link)->function == function) {
            THR_CB_ELT<F> *const element = *link;
            *link = element->next;
            delete element;
            return;
        }
    }
}

template <class P, class F>
void THRESHOLD<P, F>::update()
{
    call(callbacks_, self());
    call(global_callbacks, self());
}

template <class P, class F>
void THRESHOLD<P, F>::add_callback(F function)
{
    callbacks_ = new THR_CB_ELT<F>{callbacks_, function};
    function(self());
}

template <class P, class F>
void THRESHOLD<P, F>::remove_callback(F function)
{
    remove(callbacks_, function);
}

template <class P, class F>
void THRESHOLD<P, F>::add_global_callback(F function)
{
    global_callbacks = new THR_CB_ELT<F>{global_callbacks, function};
    global_call(function);
}

template <class P, class F>
void THRESHOLD<P, F>::remove_global_callback(F function)
{
    remove(global_callbacks, function);
}

template <class P, class F>
void THRESHOLD<P, F>::add_global_calllast(F function)
{
    global_calllasts = new THR_CB_ELT<F>{global_calllasts, function};
}

template <class P, class F>
void THRESHOLD<P, F>::remove_global_calllast(F function)
{
    remove(global_calllasts, function);
}

template <class P, class F>
void THRESHOLD<P, F>::global_call(F function)
{
    for (P *parameter = start; parameter; parameter = static_cast<THRESHOLD *>(parameter)->next_)
        function(parameter);
}

template <class P, class F>
P *THRESHOLD<P, F>::find_by_name(const char *name, unsigned length)
{
    const size_t wanted = length ? length : std::strlen(name);
    for (P *parameter = start; parameter; parameter = static_cast<THRESHOLD *>(parameter)->next_) {
        const char *own = parameter->get_name();
        if (own && std::strlen(own) == wanted && std::strncmp(own, name, wanted) == 0)
            return parameter;
    }
    return nullptr;
}

template <class P, class F>
const char *THRESHOLD<P, F>::get_type(bool resolve) const
{
    if (!resolve || !m_type_name)
        return type_;
    const THRESHOLD_TYPE *type = THRESHOLD_TYPE::find_by_name(m_type_name);
    return type ? type->get_definition() : nullptr;
}

template <class P, class F>
const char *THRESHOLD<P, F>::type_to_parse()
{
    if (extracted_)
        return nullptr;
    const char *text = get_type(true);
    if (text || !m_type_name)
        extracted_ = true; // else the type is declared later: tried again at the next call
    return text;
}

template <class P, class F>
void THRESHOLD<P, F>::use_type(const char *name)
{
    if (m_type_name) // a type may not lead to a further one
        return;
    m_type_name = name;
    extracted_ = false;
}

template class THRESHOLD<THRESHOLD_TYPE>;
template class THRESHOLD<INT_THRESHOLD>;
template class THRESHOLD<FLOAT_THRESHOLD>;
template class THRESHOLD<ARRAY_THRESHOLD>;
template class THRESHOLD<ARRAY_LIST_THRESHOLD>;

THRESHOLD_TYPE::THRESHOLD_TYPE(const char *name, const char *definition)
    : THRESHOLD(name, nullptr, nullptr), definition_(definition)
{
}

namespace {

THRESHOLD_TYPE boolType("bool", "enum:NO, YES, FALSE = 0, TRUE, N = 0, Y, F = 0, T");
THRESHOLD_TYPE xboolType("xbool", "enum:AUTO = -1, NO, YES, FALSE = 0, TRUE, N = 0, Y, F = 0, T");
THRESHOLD_TYPE imageFormats("image_formats", "enum:FF_TIFNO = 0, FF_TIFPB, FF_TIFHU, FF_TIFG31, FF_TIFG32,"
                                             "FF_TIFG4, FF_TIFLZW, FF_PCX, FF_DCX, FF_SIM, FF_BMP_NO,"
                                             "FF_BMP_RLE8, FF_BMP_RLE4, FF_AWD, FF_JPG_LOSLESS, FF_JPG_GOOD,"
                                             "FF_JPG_MIN, FF_KUM, FF_PNG");

} // namespace

extern const char *const bool_ = "bool";
extern const char *const xbool = "xbool";
