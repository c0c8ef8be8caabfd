// Letters of other languages than English.
#include "page.h"

TEST_CASE("letters keep their accents and their script")
{
    const struct {
        std::vector<int> languages;
        std::string font;
        const char32_t *text;
    } cases[] = {
        {{LANG_ENGLISH, LANG_SWEDISH},
         DEJAVU + "DejaVuSerif.ttf",
         U"Bästa fru Åkerström, tack för brevet om båten och bryggan. Hälsa gärna till era föräldrar!"},
        {{LANG_ENGLISH}, // whose own alphabet has none
         URW + "NimbusRoman-Regular.otf",
         U"Her fiancée sent the résumés from a café, and the exposé was on the table before the soufflé."},
        {{LANG_ENGLISH},
         URW + "P052-Roman.otf",
         U"Zoë had the moules marinières and some gruyère, then crème from the crêperie. François was naïve."},
        {{LANG_ENGLISH}, // whose model knows none of these letters
         URW + "NimbusRoman-Regular.otf",
         U"Señor Muñoz from Málaga and Mrs Müller from Ålesund had the Rösti. They went skiing, not to Hawaii (ii)."},
        {{LANG_GREEK}, // whose model knows more of them than today's print has
         URW + "NimbusRoman-Regular.otf",
         U"Το κλειδί είχε μείνει μέσα, πάνω στο τραπέζι της κουζίνας, δίπλα στο ψωμί. Κάθισε στο σκαλί."},
        {{LANG_GREEK}, // whose model knows few figures, and no currency
         URW + "NimbusRoman-Regular.otf",
         U"Ελληνικός καφές, διπλός 2,40 €, σπανακόπιτα 12,80 €, γιαούρτι με μέλι 4,95 €. Σύνολο 1.920,35 €"},
        {{LANG_ENGLISH, LANG_GREEK, LANG_ROMANIAN}, // with commas, not cedillas; only its own model knows its letters
         URW + "NimbusRoman-Regular.otf",
         U"Pe scară mirosea a cafea, și vecinul a întrebat dacă nu vreți să așteptați la căldură."},
        {{LANG_FRENCH}, // whose model takes the unit for a figure
         URW + "NimbusSans-Regular.otf",
         U"12,1 g"},
        {{LANG_ROMANIAN}, // whose days are no money
         URW + "NimbusRoman-Regular.otf",
         U"Drumul a durat 1 zi, iar vizita 2 zile."},
        {{LANG_ENGLISH, LANG_SWEDISH}, // measures are the same with two languages
         URW + "NimbusRoman-Regular.otf",
         U"Add 5 lb of flour, 14 oz of sugar and 3 lb of lard."},
        {{LANG_GREEK}, // whose pages have no l, but many a 1
         URW + "C059-Roman.otf",
         U"Το 1821, το 1912, το 1940 και το 1941 είχε 4 l νερό και 41 άτομα."},
        {{LANG_GERMAN}, // whose model takes a paragraph sign for an 8
         URW + "NimbusSans-Regular.otf",
         U"Der Widerspruch (§ 80 Abs. 2) hat Zeit (8 Tage)."},
        {{LANG_GERMAN}, // whose abbreviations have more stops and commas than letters
         DEJAVU + "DejaVuSans.ttf",
         U"z. B., d. h., u. a., ggf., i. A., i. d. R."},
        {{LANG_SWEDISH}, // whose model knows no paragraph sign
         URW + "NimbusSans-Regular.otf",
         U"Enligt § 3 och §§ 8 till 18 kostar boken 85 kr."},
        {{LANG_SWEDISH}, // nor a per cent sign
         URW + "NimbusSans-Regular.otf",
         U"Moms 25 % på 1 250,00 kr. En 12%-ig höjning och 6% rabatt."},
        {{LANG_ENGLISH, LANG_GREEK},
         URW + "NimbusSans-Regular.otf",
         U"Η τιμή περιλαμβάνει Φ.Π.Α. 24% και έκπτωση 15%."},
        {{LANG_SPANISH}, // whose model knows no ordinal sign
         URW + "NimbusSans-Regular.otf",
         U"Se abrió “en 1969.” Según el artículo 5.º, el n.º 14 y el n.º 20 costaban lo mismo."},
        {{LANG_SPANISH}, // nor a degree
         URW + "NimbusRoman-Regular.otf",
         U"Conservar entre 5 °C y 25 °C. Girar 45° y leer la nota 3*."},
        {{LANG_SPANISH}, // nor the signs of addresses and trade marks
         URW + "NimbusSans-Regular.otf",
         U"Escriba a info@ortega.com o a Ortega & Hijos, nota † del año."},
        {{LANG_SPANISH}, // nor strokes that lean back, above whose foot the colon stands
         URW + "NimbusRoman-Regular.otf",
         U"Abra C:\\temp y luego my_file en su equipo."},
        {{LANG_GERMAN}, // whose model sees nothing behind a 1
         URW + "C059-Roman.otf",
         U"Im Glas sind 2 l Wasser, in der Kanne 1 l."},
        {{LANG_GERMAN}, // and overlooks the unit
         URW + "URWBookman-Light.otf",
         U"Er hat ¼ l Wein und 1¾ l Bier, mit Ø 12 mm und 47 Ω."},
        {{LANG_HUNGARIAN}, // whose model lacks even more
         URW + "NimbusRoman-Regular.otf",
         U"Kérjük, írjon: info@szalon.hu. Itt 20 °C van, a = 5 és 12 µg."},
        {{LANG_SWEDISH}, // which has closing marks, but no opening ones
         URW + "NimbusSans-Regular.otf",
         U"Vi läser “Boken” idag."},
        {{LANG_SWEDISH}, // and bars that it takes for ones
         URW + "NimbusSans-Regular.otf",
         U"Sidorna 5 | 6 och 7 | 8 saknas."},
        {{LANG_HUNGARIAN}, // as that one does with strokes
         URW + "NimbusSans-Bold.otf",
         U"Itt 50 km/h a megengedett sebesség."},
        {{LANG_PORTUGUESE}, // which takes them for closing ones
         DEJAVU + "DejaVuSerif.ttf",
         U"Leia „Ortega“ hoje."},
        {{LANG_ENGLISH}, // whose model reads picofarads
         DEJAVU + "DejaVuSerif.ttf",
         U"It takes 50 µm of wire and 10 µF."},
        {{LANG_SPANISH}, // which takes ordinal signs for figures
         URW + "URWGothic-Demi.otf",
         U"El n.º 14 y la 2.ª fila."},
        {{LANG_SWEDISH}, // nor a space before a single figure
         URW + "NimbusRoman-Bold.otf",
         U"§ 1"},
        {{LANG_ENGLISH, LANG_GREEK},
         URW + "NimbusRoman-Regular.otf",
         U"Ο εκτυπωτής HP LaserJet Pro στέκεται δίπλα στο Lenovo ThinkPad και το καλώδιο USB. Samsung Odyssey, "
         U"Windows, Peter Cox: τα υπόλοιπα θα φτάσουν την Τρίτη."},
        {{LANG_ENGLISH, LANG_GREEK}, // whose abbreviations have the ink of Latin ones
         URW + "NimbusRoman-Regular.otf",
         U"Ο τύπος ΤΚ-40 και το έντυπο ΜΕ-2 είναι στο ΚΗΕ. Η ΕΝΑΕ ανακοίνωσε νέες τιμές για το ΜΑΤ. "
         U"Το γράμμα από τον ΟΤΕ ήρθε χθες. Η ΕΑΒ και το ΤΕΕ αγοράζουν νέα RAM."},
    };
    for (const auto &c : cases) {
        CAPTURE(c.languages.back());
        Sheet sheet(2000, 500, 300);
        sheet.font(c.font, 11);
        sheet.write(c.text);
        Page page(sheet);
        page.add_whole_page();
        LANG_ENA languages{}, english = {1};
        for (int language : c.languages)
            languages[language] = 1;
        REQUIRE(ZovSetLanguages(languages) == ZOV_OK);
        CHECK(ZovRecognize(page, ".") == ZOV_OK);
        ZovSetLanguages(english);
        CHECK(letters_read(page) == letters_set(sheet));
    }
}

TEST_CASE("a page is not read when one of its languages has no data")
{
    Sheet sheet(2000, 300, 300);
    sheet.font(DEJAVU + "DejaVuSerif.ttf", 11);
    sheet.write(U"Tack");
    Page page(sheet);
    page.add_whole_page();
    LANG_ENA languages = {1};
    languages[36] = 1; // nobody has taught an engine Aymara
    REQUIRE(ZovSetLanguages(languages) == ZOV_OK);
    CHECK(ZovRecognize(page, ".") == ZOV_MODULE_NOT_FOUND);
    char text[100] = "";
    ZovGetLastError(nullptr, text, sizeof text);
    CHECK(std::string(text).find("Aymara") != std::string::npos);
    languages[36] = 0;
    ZovSetLanguages(languages);
}

TEST_CASE("typewritten letters that are filled, or have dust above them, keep the accents of their language")
{
    Sheet sheet(2000, 500, 300);
    sheet.font(URW + "NimbusMonoPS-Regular.otf", 12);
    sheet.write(U"Le marché est fermé, on se lève tôt et on prend le thé.");
    for (const SetLetter &letter : sheet.letters) {
        const int width = letter.right - letter.left, height = letter.bottom - letter.top;
        if (letter.unicode == U'é' || letter.unicode == U'è')
            sheet.rule(letter.right - width / 4, letter.bottom - height * 2 / 5, width / 4, height * 3 / 10);
        else if (letter.unicode == U'a')
            sheet.rule(letter.left + 2, letter.top - 9, 8, 3);
    }
    Page page(sheet);
    page.add_whole_page();
    LANG_ENA french{}, english = {1};
    french[LANG_FRENCH] = 1;
    REQUIRE(ZovSetLanguages(french) == ZOV_OK);
    CHECK(ZovRecognize(page, ".") == ZOV_OK);
    ZovSetLanguages(english);
    CHECK(letters_read(page) == letters_set(sheet));
}
