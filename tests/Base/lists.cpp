#include "qvkit/lists.h"

#include <algorithm>
#include <doctest/doctest.h>
#include <random>
#include <string>
#include <vector>

#include "qvkit/baselib.h"

namespace {

struct Single : SLIST_PTR {
    char name;
    explicit Single(char c) : name(c) {}
};
struct Double : DLIST_PTR {
    char name;
    explicit Double(char c) : name(c) {}
};
struct Keyed : KEYLIST_PTR {
    int key;
    explicit Keyed(int k) : key(k) {}
};

template <class Element, class Iterator, class List>
std::string names(List &list)
{
    std::string text;
    for (Iterator each(&list); !each.at_end(); each.next())
        text += static_cast<Element *>(*each)->name;
    return text;
}

// The same operations on both kinds of list; the text after each step is the whole list.
template <class Element, class List, class Iterator>
void edit_a_list()
{
    Element a('a'), b('b'), c('c'), d('d'), e('e'), x('x'), y('y');
    List list, other;
    auto text = [&] { return names<Element, Iterator>(list); };
    Iterator at(&list);
    CHECK(*at == nullptr);
    CHECK(at.remove() == nullptr);
    at.insert(&b);
    CHECK(*at == &b);
    at.insert_before(&a);
    at.append(&c);
    CHECK(text() == "abc");
    at.begin();
    at.append_at_end(&d);
    CHECK(list.back() == &d);
    at.end();
    at.append_at_end(&e);
    CHECK(text() == "abcde");
    CHECK(list.size() == 5);
    CHECK(at[-1] == &e);

    Iterator into(&other);
    into.append(&x);
    into.append(&y);
    at.begin();
    at.next();
    at.insert_list(&other);
    CHECK(text() == "axybcde");
    CHECK(other.empty());
    at.append_list(&other);
    CHECK(text() == "axybcde");
    CHECK(at.remove() == &b);
    CHECK(*at == &c);
    CHECK_THROWS_AS(at.insert(&a), char *); // still in the list

    List shared = list;
    shared.sort([](auto **one, auto **two) {
        return static_cast<const Element *>(*two)->name - static_cast<const Element *>(*one)->name;
    });
    CHECK(text() == "yxedca");
    for (at.end(); !list.empty();) {
        at.begin();
        at.remove();
    }
    CHECK(list.back() == nullptr);
}

} // namespace

TEST_CASE("singly linked lists") { edit_a_list<Single, SLIST, SLIST_ITERATOR>(); }
TEST_CASE("doubly linked lists") { edit_a_list<Double, DLIST, DLIST_ITERATOR>(); }

TEST_CASE("a doubly linked list sorts by two comparisons")
{
    std::vector<Double> elements;
    for (char c : std::string("bAaCcB"))
        elements.emplace_back(c);
    DLIST list;
    DLIST_ITERATOR at(&list);
    for (Double &element : elements)
        at.append_at_end(&element);
    auto letter = [](const DLIST_PTR **a, const DLIST_PTR **b) {
        return static_cast<const Double *>(*a)->name - static_cast<const Double *>(*b)->name;
    };
    auto lowerFirst = [](const DLIST_PTR **a, const DLIST_PTR **b) {
        return (static_cast<const Double *>(*b)->name & 32) - (static_cast<const Double *>(*a)->name & 32);
    };
    list.sort(letter, lowerFirst);
    CHECK(names<Double, DLIST_ITERATOR>(list) == "abcABC");
}

TEST_CASE("a list of pointers makes and frees its nodes")
{
    isolate_static_structures();
    int numbers[] = {3, 1, 2};
    {
        ISLIST list;
        ISLIST_ITERATOR at(&list);
        for (int &number : numbers)
            at.append_at_end(&number);
        list.sort([](const void **a, const void **b) {
            return *static_cast<const int *>(*a) - *static_cast<const int *>(*b);
        });
        at.begin();
        CHECK(*at == &numbers[1]);
        CHECK(at[2] == &numbers[0]);
        CHECK(at.remove() == &numbers[1]);
        list.shallow_clear();
        CHECK(list.empty());
    }
    CHECK(get_used_memory() == 0);
    reclaim_static_structures();
}

TEST_CASE("keys are visited by low byte, then ascending")
{
    std::vector<Keyed> elements;
    for (int key : {261, 7, 5, 7, -251, 7, 6})
        elements.emplace_back(key);
    KEYLIST list;
    for (Keyed &element : elements)
        list.add(element.key, &element);

    std::vector<int> keys;
    KEYLIST_ITERATOR at(&list);
    for (; !at.at_end(); at.next())
        keys.push_back(static_cast<Keyed *>(*at)->key);
    CHECK(keys == std::vector<int>{-251, 5, 261, 6, 7, 7, 7});

    at.set_at(7);
    CHECK(*at == &elements[1]);
    at.smallnext();
    CHECK(at.remove() == &elements[3]);
    CHECK(*at == &elements[5]);
    CHECK(at.remove() == &elements[5]);
    CHECK(at.at_end());
    at.set_at(99);
    CHECK(at.at_end());
    for (at.begin(); !at.at_end();)
        at.remove();
    CHECK(list.size() == 7); // elements ever added
}

TEST_CASE("small blocks are whole, apart and counted")
{
    isolate_static_structures();
    std::mt19937 random(1);
    struct Block {
        unsigned char *bytes;
        int size;
        unsigned char mark;
    };
    std::vector<Block> blocks;
    for (int step = 0; step < 20000; ++step) {
        if (step == 10000)
            isolate_static_structures(); // what comes back later lies beside new blocks
        if (random() % 5 < 3 || blocks.empty()) {
            const int size = int(random() % 140) + 1;
            const auto mark = static_cast<unsigned char>(random());
            auto *bytes = static_cast<unsigned char *>(alloc_small(size, "test"));
            std::fill_n(bytes, size, mark);
            blocks.push_back({bytes, size, mark});
        } else {
            std::swap(blocks[random() % blocks.size()], blocks.back());
            const Block block = blocks.back();
            blocks.pop_back();
            CHECK(std::count(block.bytes, block.bytes + block.size, block.mark) == block.size);
            free_small(block.bytes, block.size, "test");
        }
    }
    CHECK(get_used_memory() > 0);
    isolate_static_structures();
    CHECK(get_used_memory() == 0);
    for (const Block &block : blocks)
        free_small(block.bytes, block.size, "test");
    CHECK(get_used_memory() == 0);

    for (int length : {1, 7, 8, 126, 127, 128, 200}) {
        char *text = alloc_str(length);
        std::fill_n(text, length, 'x');
        text[length] = 0;
        free_str(text);
    }
    CHECK(get_used_memory() == 0);
    char wrong[16] = {};
    CHECK_THROWS_AS(free_str(wrong + 8 - reinterpret_cast<uintptr_t>(wrong) % 8), char *);
    reclaim_static_structures();
}

TEST_CASE("a heap block stays one when it gets empty")
{
    char *block = ocr_realloc(static_cast<char *>(ocr_malloc(10)), 0);
    CHECK(block);
    CHECK(ocr_realloc(block, -1) == nullptr); // and the block is still there
    ocr_free(block);
}

TEST_CASE("the log gathers lines and starts afresh after an error")
{
    static std::string heard;
    global_log.set_callback([](int code, LOG_ACTION, const char *text) { heard += std::to_string(code) + text + ";"; });
    global_log.logger("abc\r");
    global_log.logger("%s", "def");
    global_log.logger("unfinished\r");
    CHECK(global_log.log_action(5, LOG_NOTE, nullptr, 10) == 5);
    global_log.logger(" line");
    try {
        global_log.log_action(6, LOG_ERROR, nullptr, 11);
        FAIL("an error report returned");
    } catch (char *text) {
        CHECK(std::string(text) == "unfinished line");
    }
    global_log.logger("next");
    global_log.log_action(7, LOG_NOTE, nullptr, 12);
    global_log.set_callback(nullptr);
    CHECK(heard == "5abcdef;6unfinished line;7next;");
}
