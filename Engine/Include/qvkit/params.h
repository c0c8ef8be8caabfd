/* Typed parameters: named settings and debug switches that modules declare as static objects.
 *
 *   INT_THRESHOLD depth("zone_depth", 3, "levels to try", "range: 1 9");
 *   if (depth > 4) ...                     reads the value
 *   set_value("zone_depth", "5", 0);       sets it from text, by name
 *
 * The last argument restricts and names the values: "unsigned", "bits: A, B = 4, C = b5", "enum: NO, YES",
 * "range: 0 10, 20 30", for arrays also "unicode", "int", "float" and "set: A, B"; any other word names a
 * THRESHOLD_TYPE, such as "bool". A name that begins with "_" belongs to a global parameter and is registered
 * without the "_". Names, comments and types must outlive the object. Every change calls the callbacks.
 *
 * Value texts: numbers and symbols joined from left to right by + - * / % | ^ & < >, without precedence; a missing
 * operator repeats the one before, the first is "|". An empty text restores the default.
 *
 * Parameters are changed by one thread at a time.
 */
#ifndef PARAMS_H
#define PARAMS_H

#include "qvkit/lists.h"

#ifdef __cplusplus

#include <string>
#include <vector>

template <class Function>
struct THR_CB_ELT {
    THR_CB_ELT *next;
    Function function;

    void *operator new(size_t size);
    void operator delete(void *element);
};

/* What all classes of parameters share. Parameter is the derived class. A copy keeps name, type and value, but is
 * not registered and has no callbacks. */
template <class Parameter, class Function = void (*)(Parameter *)>
class QV_EXPORT THRESHOLD {
public:
    const char *get_name() const { return name_; }
    const char *get_comment() const { return comment_; }
    const char *get_type(bool resolve) const;
    bool is_global() const { return global_; }
    bool &watch() { return watch_; } /* marked in a parameter file */

    void add_callback(Function function); /* and calls it once */
    void remove_callback(Function function);
    static void add_global_callback(Function function); /* and calls it for every parameter */
    static void remove_global_callback(Function function);
    static void add_global_calllast(Function function); /* called when a parameter ends */
    static void remove_global_calllast(Function function);
    static void global_call(Function function);

    /* The newest with this name; of a length other than 0 only that many characters of the name count. */
    static Parameter *find_by_name(const char *name, unsigned length = 0);

    static Parameter *start;
    static THR_CB_ELT<Function> *global_callbacks;
    static THR_CB_ELT<Function> *global_calllasts;

protected:
    THRESHOLD(const char *name, const char *comment, const char *type);
    THRESHOLD(const THRESHOLD &other);
    THRESHOLD &operator=(const THRESHOLD &other);
    ~THRESHOLD();
    void update();

    /* The text that describes the type and has not been parsed yet; null when there is nothing to parse (now). */
    const char *type_to_parse();
    /* A word of the description that names a type declared elsewhere. */
    void use_type(const char *name);

private:
    Parameter *self() { return static_cast<Parameter *>(this); }
    static void call(THR_CB_ELT<Function> *list, Parameter *parameter);
    static void remove(THR_CB_ELT<Function> *&list, Function function);

    Parameter *next_ = nullptr;
    const char *name_;
    const char *m_type_name = nullptr;
    bool extracted_ = false;
    const char *comment_;
    const char *type_;
    THR_CB_ELT<Function> *callbacks_ = nullptr;
    bool global_;
    bool watch_ = false;
};

/* A named description that many parameters may use; it must be the last word of theirs. */
class QV_EXPORT THRESHOLD_TYPE : public THRESHOLD<THRESHOLD_TYPE> {
public:
    THRESHOLD_TYPE(const char *name, const char *definition);
    const char *get_definition() const { return definition_; }

private:
    const char *definition_;
};

class QV_EXPORT INT_THRESHOLD : public THRESHOLD<INT_THRESHOLD> {
public:
    INT_THRESHOLD(const char *name, int value, const char *comment = nullptr, const char *type = nullptr);

    operator int() const { return value_; }
    const int *operator&() const { return &value_; }
    int operator=(int value);
    int operator++() { return *this = value_ + 1; }
    int operator--() { return *this = value_ - 1; }

    bool match_default() const { return value_ == default_; }
    bool are_bits();
    bool set_value(const char *text);
    char *get_value(); /* freed with free_value */
    char *get_symbol(unsigned index);
    static void free_symbol(void *text);

private:
    enum Kind { Plain, Bits, Enumeration, Ranges };
    struct Symbol {
        std::string name;
        int value;
    };
    struct Range {
        int low, high;
    };

    void parse_type();
    bool parse_symbols(const char *&text, Kind kind);
    bool parse_ranges(const char *&text);
    bool operand(const char *&text, int &value) const;
    bool allowed(int value) const;
    std::string number(int value) const;

    int value_, default_;
    bool unsigned_ = false;
    Kind kind_ = Plain;
    std::vector<Symbol> symbols_;
    std::vector<Range> ranges_;
};

class QV_EXPORT FLOAT_THRESHOLD : public THRESHOLD<FLOAT_THRESHOLD> {
public:
    FLOAT_THRESHOLD(const char *name, float value, const char *comment = nullptr, const char *type = nullptr);

    operator float() const { return value_; }
    const float *operator&() const { return &value_; }
    float operator=(float value);

    bool match_default() const;
    bool set_value(const char *text);
    char *get_value();

private:
    struct Range {
        float low, high;
    };
    void parse_type();

    float value_, default_;
    bool ranged_ = false;
    std::vector<Range> ranges_;
};

/* How the bytes of an array are written as text. */
struct ARRAY_FORM {
    enum Element { Char, Unicode, Int, Float };
    Element element = Char;
    bool is_unsigned = false;
    bool is_set = false;
    std::vector<std::string> names; /* of the elements of a set */

    int element_size() const { return element == Char ? 1 : element == Unicode ? 2 : 4; }
};

class QV_EXPORT ARRAY_THRESHOLD : public THRESHOLD<ARRAY_THRESHOLD> {
public:
    ARRAY_THRESHOLD(const char *name, const void *value, int size, const char *comment = nullptr,
                    const char *type = nullptr);

    operator const char *() const { return reinterpret_cast<const char *>(value_.data()); }
    operator const char16_t *() const { return reinterpret_cast<const char16_t *>(value_.data()); }
    operator const int *() const { return reinterpret_cast<const int *>(value_.data()); }
    operator const float *() const { return reinterpret_cast<const float *>(value_.data()); }
    const void *operator&() const { return value_.data(); }
    const void *operator=(const void *value);

    void set_char(int index, char value);
    void set_wchar_t(int index, char16_t value);
    void set_int(int index, int value);
    void set_float(int index, float value);
    char get_char(int index) const { return static_cast<const char *>(*this)[index]; }
    char16_t get_wchar_t(int index) const { return static_cast<const char16_t *>(*this)[index]; }
    int get_int(int index) const { return static_cast<const int *>(*this)[index]; }
    float get_float(int index) const { return static_cast<const float *>(*this)[index]; }

    bool match_default() const { return value_ == default_; }
    bool set_value(const char *text);
    char *get_value();
    char *get_symbol(unsigned index);
    static void free_symbol(void *text);
    /* The newest array with this element name. */
    static ARRAY_THRESHOLD *find_by_set(const char *name, unsigned &index, unsigned length = 0);

private:
    void parse_type();
    template <class Item>
    void store(int index, Item value);

    std::vector<unsigned char> value_, default_; /* size_ bytes and an end */
    int size_;
    ARRAY_FORM form_;
};

class ARRAY_LIST_THRESHOLD;

class QV_EXPORT ARRAY : public SLIST_PTR {
public:
    explicit ARRAY(int size) : data_(size_t(size) + 3) {}
    const void *data() const { return data_.data(); }

private:
    std::vector<unsigned char> data_;
    friend class ARRAY_IT;
    friend class ARRAY_LIST_THRESHOLD;
};

class QV_EXPORT ARRAY_LIST : public SLIST {
public:
    explicit ARRAY_LIST(int element_size) : size_(element_size) {}
    ~ARRAY_LIST();

private:
    void clear();

    int size_;
    ARRAY_FORM form_;
    ARRAY_LIST_THRESHOLD *owner_ = nullptr;
    friend class ARRAY_IT;
    friend class ARRAY_LIST_THRESHOLD;
};

class QV_EXPORT ARRAY_IT : public SLIST_ITERATOR {
public:
    ARRAY_IT() = default;
    ARRAY_IT(ARRAY_LIST *list) : SLIST_ITERATOR(list), arrays_(list) {}

    ARRAY *operator*() const { return static_cast<ARRAY *>(SLIST_ITERATOR::operator*()); }
    char *get_value();
    bool set_value(const char *text); /* an empty text removes the element */
    bool set_raw(const void *data);   /* so does null */

private:
    void changed();

    ARRAY_LIST *arrays_ = nullptr;
};

class QV_EXPORT ARRAY_LIST_THRESHOLD : public THRESHOLD<ARRAY_LIST_THRESHOLD> {
public:
    ARRAY_LIST_THRESHOLD(const char *name, ARRAY_LIST *none, int element_size, const char *comment = nullptr,
                         const char *type = nullptr);
    ARRAY_LIST_THRESHOLD(const ARRAY_LIST_THRESHOLD &) = delete;
    ARRAY_LIST_THRESHOLD &operator=(const ARRAY_LIST_THRESHOLD &) = delete;

    operator const ARRAY_LIST *();
    ARRAY_LIST *operator&() { return &list_; }
    void operator=(const ARRAY_LIST *none);

    void clear();
    bool add_raw(const void *data);
    bool add_value(const char *text);
    bool match_default() const { return list_.empty(); }
    char *get_value() { return nullptr; } /* lists are read through ARRAY_IT */

private:
    void parse_type();

    ARRAY_LIST list_;
    friend class ARRAY_IT;
};

/* ---- by name, over all classes ---- */

QV_EXPORT bool set_value(const char *name, const char *text, unsigned length);
QV_EXPORT char *get_value(const char *name);
QV_EXPORT void free_value(void *text);
QV_EXPORT ARRAY_LIST *get_list(const char *name);
QV_EXPORT bool clear_list(const char *name);
QV_EXPORT void default_settings();

/* ---- parameter files ----
 *
 * One parameter a line: its name, "*" when it is to be watched, "=", its value, a comment.
 *
 *   zone_depth = 5        ; or # a comment
 *   zone_depth =          the default
 *   zone_depth* = 5       marks it as watched; a line without "*" takes the mark away
 *   zone_depth            changes nothing, but calls its callbacks
 *   words = "one"         a list grows by one element a line
 *
 * ";" and "#" belong to the value in double quotes or behind a backslash. For one thread at a time. */

/* 0; -1: there is no such file; else the address of the line that was refused, which lives until the thread's next call.
 * What stands before it is set. Strict: unknown names are refused. */
QV_EXPORT intptr_t read_thresholds(const char *path, bool strict);
/* which: -1 all but the global parameters, 1 only these, else all. */
QV_EXPORT int write_thresholds(const char *path, bool only_changed, int which);
/* The global parameters, all others at their defaults. */
QV_EXPORT intptr_t read_settings(const char *path);
QV_EXPORT int write_settings(const char *path, bool only_changed);

/* Each argument is "name=value" or a parameter file, which may lie in the host program's folder or its "configs/".
 * Failures end in the exception of global_log (baselib.h). */
QV_EXPORT int read_configs(int count, const char *const *arguments);
/* The texts of a registry key: those of the computer, then those of the user, when the computer has the key. */
QV_EXPORT int read_configs_from_registry(const char *key);

QV_EXPORT int approximately_equal(float a, float b, float factor);
QV_EXPORT int approximately_equal(int32_t a, int32_t b, float factor);

extern QV_EXPORT const char *const bool_;  /* the type names "bool" and "xbool" */
extern QV_EXPORT const char *const xbool;
extern QV_EXPORT const char *const STR_SMALL_MEMORY; /* given out in place of a text when memory runs out */

#endif
#endif
