// Forms that a needle printer has filled in.
#include "forms.h"

TEST_CASE("needle print is read beside the common print of its form, whether its dots touch or not")
{
    for (const char *const file : {"/needle_print.png", "/touching_needle_print.png"}) {
        CAPTURE(file);
        CHECK(ReadPage((std::string(QV_TEST_DATA) + file).c_str()).text() ==
              "Goods received at the warehouse PARCEL 576089 CUSTOMER 829.97 WEIGHT 232708 INVOICE 1462.50 "
              "Signed by the driver on duty");
    }
}

TEST_CASE("a short number of dots is read where its zone says that it is one")
{
    Page page(QV_TEST_DATA "/needle_number.png");
    add_zone(page, {60, 180, 240, 240}, FM_DOT9);
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
    CHECK(page.text() == "572");
    STATISTIC statistic{};
    REQUIRE(ZovGetStatistics(&statistic) == ZOV_OK);
    CHECK(statistic.letters == 3); // though two engines read them
}
