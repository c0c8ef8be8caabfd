/* Recognition: from a page to its letters.
 *
 * A host uses the Zov functions, which end here. Order for one page: OcrInit once, ZoneLocate (or zones
 * of the host's own), OcrRecognize, OcrGetLettersU, OcrFreeLettersU; OcrQuit at the end.
 *
 * Texts of codes are internal codes ended by a 0, unless a name ends in U. Functions without a word about
 * their answer return a status code.
 *
 * `module` is an engine, RM_...; a filling method is FM_...; a character filter adds up CHR_...; `zone` is a zone's
 * place in the image's list, from 0. What is called `reserved` is not looked at: hand in 0.
 */
#ifndef OCR_H
#define OCR_H

#include "chk.h"
#include "zovtypes.h"

/* ---- start, stop, state ---- */

/* Finds an entry that an engine calls back, by module and entry name. */
typedef ZOVERR (*OCR_RESOLVER)(const char *module, const char *entry, void **address);

/* Level 1 starts page decomposition, 2 also spelling, 3 also the engines, 4 everything. The core engine gets the
 * resolver, which may be null, and the word. */
ZOVAPI ZOVERR OcrInit(OCR_RESOLVER resolver, uint16_t word, int32_t level);
ZOVAPI ZOVERR OcrQuit(int32_t level);
ZOVAPI ZOVERR OcrReset(void); /* loads the engines afresh and gives up the workers */
ZOVAPI int32_t OcrGetVer(void);
ZOVAPI ZOVERR OcrGetModInfo(ModuleInfoRecord **records, uint32_t *count); /* the records stay the library's */
/* 1 when an engine reads such zones, else 0. Filter 0: the one that is set. */
ZOVAPI int32_t OcrGetOcrCapability(int32_t fillingMethod, int32_t filter);
ZOVAPI int32_t OcrmgrDllMain(void *reserved1, uint32_t reserved2, void *reserved3); /* 1 */

/* ---- zones ---- */

ZOVAPI ZOVERR ZoneLocate(HIMG image, const RECT *area); /* null: the whole page */
/* Looks for a table in one zone; with force 1, doubtful ones are tables too. */
ZOVAPI ZOVERR ZoneLocateTable(HIMG image, int32_t zone, int32_t force);
ZOVAPI ZOVERR ZoneProgress(PROGRESSMONITOR *record);
ZOVAPI void ZoneThreadQuit(void);

ZOVAPI ZOVERR ZoneGetCount(HIMG image, int32_t *count);
/* A further part of the zone, read after it. */
ZOVAPI ZOVERR ZoneAddRect(HIMG image, const RECT *rect, int32_t zone);
ZOVAPI ZOVERR ZoneDelete(HIMG image, int32_t zone);
ZOVAPI ZOVERR ZoneDeleteAll(HIMG image);
#ifdef __cplusplus
class CZone;
ZOVAPI ZOVERR ZoneGetInfo(HIMG image, CZone *zone, int32_t index); /* a copy, with its table */
ZOVAPI ZOVERR ZoneUpdate(HIMG image, const CZone *zone, int32_t index);
ZOVAPI ZOVERR ZoneInsert(HIMG image, const CZone *zone, int32_t index); /* index: 0 to the number of zones */
#endif

ZOVAPI ZOVERR ZoneSaveZones(HIMG image, const char *file);
/* Only zones whose userdata is this; 1027 when there is none. */
ZOVAPI ZOVERR ZoneSaveZonesFilter(HIMG image, const char *file, uint32_t userdata);
ZOVAPI ZOVERR ZoneSaveZonesI(HIMG image, const char *file, int32_t filtered, uint32_t userdata);
/* In place of the image's zones, or behind them. */
ZOVAPI ZOVERR ZoneLoadZones(HIMG image, const char *file);
ZOVAPI ZOVERR ZoneLoadAppendZones(HIMG image, const char *file);
ZOVAPI ZOVERR ZoneLoadZonesI(HIMG image, const char *file, int32_t append);
ZOVAPI ZOVERR ZoneLoadZones2(HIMG image, const char *file); /* text files with [Main] or [Zones] */

/* ---- recognition ---- */

/* Null as result file writes a temporary one, "." none. */
ZOVAPI ZOVERR OcrRecognize(HIMG image, const char *resultFile, STATISTIC *statistics, uint32_t reserved);
/* The zones as they are, without a search for them. defaultFilter: of zones that name none. missingEngine: 1 when a
 * zone asks for an engine that is not there. */
ZOVAPI ZOVERR OcrRecognizeZones(HIMG image, uint32_t defaultFilter, uint32_t *missingEngine,
                                const char *resultFile, STATISTIC *statistics);
ZOVAPI ZOVERR OcrRunPasses(HIMG image, STATISTIC *statistics);
ZOVAPI ZOVERR OcrPasses(HIMG image, STATISTIC *statistics);
ZOVAPI ZOVERR CorvinaRec(HIMG image, uint32_t reserved);
/* One engine alone, over the zones of its recognition module. needles: 1 for the print of a needle printer. Progress
 * goes to the callback, which may be null. */
ZOVAPI ZOVERR TovanRec(HIMG image, uint8_t needles, LPCALLBACKFN progress);
ZOVAPI ZOVERR TovanQuit(void); /* unloads it; the next start loads it again */
ZOVAPI ZOVERR SetTovanPriority(int32_t first, int32_t second); /* does nothing */
ZOVAPI ZOVERR GlimmrokRec(HIMG image, uint8_t needles, LPCALLBACKFN progress);
ZOVAPI ZOVERR Dot9Rec(HIMG image, uint32_t reserved);
/* The zoning engine reads a page; 203 without it. words: two, which it gets as they are, like value and flags. Null:
 * the manager's own progress callback and check handle. */
ZOVAPI ZOVERR PirraRecognize2(HIMG image1, HIMG image2, HIMG image3, const uint32_t *words, HCHK check, int32_t value,
                              uint32_t flags, LPCALLBACKFN progress);
ZOVAPI ZOVERR OcrAtmSort(HIMG image); /* puts the letters into reading order */
ZOVAPI ZOVERR OcrSpellAll(HIMG image, STATISTIC *statistics, HCHK check); /* marks suspect words */
ZOVAPI ZOVERR OcrWriteAtm(HIMG image, const char *path);
ZOVAPI ZOVERR OcrReadAtm(HIMG image, const char *path);
ZOVAPI ZOVERR OcrConvert2Doc(const char *resultFile, const char *document);

/* Callbacks for engines and modules. */
ZOVAPI ZOVERR CollectLetters(const LETTER *letter);
ZOVAPI ZOVERR CollectLettersU(const LETTER *letter);
ZOVAPI ZOVERR OcrProgress(PROGRESSMONITOR *record);
ZOVAPI ZOVERR GCollectLettersVote(const LETTER *letter); /* of engines that vote */
ZOVAPI ZOVERR GCollectLettersDot(const LETTER *letter);
ZOVAPI ZOVERR OcrProgressVote(PROGRESSMONITOR *record);
ZOVAPI uint32_t OcrmgrCheck(int32_t zone, const char16_t *word, uint32_t *verdict, void *data);

/* ---- letters ---- */

ZOVAPI ZOVERR OcrGetLetters(HIMG image, LETTER **letters, int32_t *count);
ZOVAPI ZOVERR OcrGetLettersU(HIMG image, LETTER **letters, int32_t *count);
ZOVAPI ZOVERR OcrPutLetters(HIMG image, const LETTER *letters, int32_t count);
ZOVAPI ZOVERR OcrPutLettersU(HIMG image, const LETTER *letters, int32_t count);
ZOVAPI ZOVERR OcrFreeLettersU(HIMG image, LETTER *letters);
ZOVAPI ZOVERR OcrReleaseLetters(HIMG image);
ZOVAPI ZOVERR OcrGetZoneText(HIMG image, int32_t zone, uint32_t reserved1, uint32_t reserved2); /* does nothing */
ZOVAPI ZOVERR OcrWriteLcs(HIMG image, const char *path);
ZOVAPI ZOVERR OcrWriteLcs2(const LETTER *letters, int32_t count, const char *path);
ZOVAPI ZOVERR OcrReadLcs(HIMG image, const char *path);

/* What a vote sees and makes, in files, while "dumpvote.ini" lies in the library's folder. Kinds: 0 the page; letters of
 * 1 the page engine, 2 the core engine, 3 the vote, 4 the third engine, 5 a text layer, 6 that layer and what was read. */
ZOVAPI ZOVERR DumpCucc(int32_t kind, HIMG image, const LETTER *letters, int32_t count);
/* 0, or -1: not opened, -2: no such code set, -3: not written. zoneBreak 1: a new line before each zone. */
ZOVAPI int32_t WriteLettersText(const char *file, const LETTER *letters, int32_t count, const char *codeSet,
                                int32_t zoneBreak);
ZOVAPI void WriteZoneWindows(HIMG image, const char *file);

/* ---- engines and filling methods ---- */

ZOVAPI int32_t OcrRmAvailable(int32_t module); /* 1 or 0 */
/* The engine that reads a zone, or a page by default; RM_NONE when there is none. */
ZOVAPI int32_t OcrGetZoneEngine(HIMG image, int32_t zone);
ZOVAPI int32_t OcrVoteChoice(HIMG image);
ZOVAPI int32_t OcrCanVote(HIMG image);         /* 1 when the page engine reads the page alone */
ZOVAPI int32_t OcrZonesMissEngine(HIMG image); /* 1 when a zone names an engine that is not there */
/* The engines of a filling method, the best first, whether they are there or not; RM_NONE after the last. */
ZOVAPI int32_t OcrGetFirstEngine(int32_t fillingMethod);
ZOVAPI int32_t OcrGetNextEngine(void);
/* The filling methods that an engine reads; FM_NO_OCR after the last. */
ZOVAPI int32_t OcrGetFirstFM(int32_t module);
ZOVAPI int32_t OcrGetNextFM(void);
/* Whether an engine stays loaded between pages. */
ZOVAPI ZOVERR OcrSetRMResident(int32_t module, int32_t resident);
ZOVAPI ZOVERR OcrGetRMResident(int32_t module, int32_t *resident);
/* 20 words, one for each module record: whether the module stays loaded. */
ZOVAPI ZOVERR OcrSetModmanKeepDll(const uint32_t *keep, uint32_t reserved);
ZOVAPI ZOVERR OcrGetModmanKeepDll(uint32_t *keep, uint32_t reserved);
/* A text in the engine's own words. */
ZOVAPI ZOVERR OcrSetEngineSpecParams(int32_t module, const char *text, int32_t length);
ZOVAPI ZOVERR OcrGetEngineSpecParams(int32_t module, char *buffer, int32_t size);

/* ---- languages and characters ---- */

ZOVAPI ZOVERR OcrSetEnabledchrs(uint32_t filter); /* tagCHR_FILTER */
ZOVAPI ZOVERR OcrGetEnabledchrs(uint32_t *filter);
ZOVAPI ZOVERR OcrGetLanguagesCapa(uint32_t *languages); /* ZOV_LANGUAGES flags, as in the next two */
ZOVAPI ZOVERR OcrSetLanguages(const uint32_t *languages);
ZOVAPI ZOVERR OcrGetLanguages(uint32_t *languages);
/* Characters to read beside those of the languages, and beside digits where CHR_PLUS is set; sizes in bytes. */
ZOVAPI ZOVERR OcrSetLanguagesplus(const uint16_t *codes);
ZOVAPI ZOVERR OcrGetLanguagesplus(uint16_t *buffer, uint32_t size);
ZOVAPI ZOVERR OcrSetNumbersplus(const uint16_t *codes);
ZOVAPI ZOVERR OcrGetNumbersplus(uint16_t *buffer, uint32_t size);
ZOVAPI ZOVERR OcrIsChrenabled(uint16_t code, uint32_t *enabled);
ZOVAPI ZOVERR OcrSetSuspectChar(uint8_t character); /* stands for a letter that nobody could read */
ZOVAPI ZOVERR OcrGetSuspectChar(uint8_t *character);

/* ---- the manager's settings ---- */

ZOVAPI ZOVERR OcrDefaultSettings(void);
/* All settings, a "key = value" a line, until they are freed. */
ZOVAPI ZOVERR OcrGetSettings(char **text);
ZOVAPI ZOVERR OcrChangeSetting(const char *line);
ZOVAPI ZOVERR OcrChangeSettings(const char *text);
ZOVAPI ZOVERR OcrFreeSettingsBuffer(char *text);

ZOVAPI ZOVERR OcrSetCallback(LPCALLBACKFN callback);
ZOVAPI ZOVERR OcrAbort(void); /* ends the recognition under way, with 196 */
ZOVAPI ZOVERR OcrSetRMTimeOut(int32_t milliseconds); /* -1: work in the calling thread */
ZOVAPI ZOVERR OcrGetRMTimeOut(int32_t *milliseconds);
ZOVAPI ZOVERR OcrSetDecompMethod(uint32_t method); /* 0 automatic, 1 layout, 2 zoning engine, 3 fast */
ZOVAPI ZOVERR OcrGetDecompMethod(uint32_t *method);
ZOVAPI ZOVERR OcrSetForceSingleColumn(uint32_t on);
ZOVAPI ZOVERR OcrGetForceSingleColumn(uint32_t *on);
ZOVAPI ZOVERR OcrSetNongriddedTableParse(uint32_t mode); /* tables without lines: 0 automatic, 1 searched, 3 not */
ZOVAPI ZOVERR OcrGetNongriddedTableParse(uint32_t *mode);
ZOVAPI ZOVERR OcrSetMethod(uint32_t tradeoff); /* TRADEOFF_... */
ZOVAPI ZOVERR OcrGetMethod(uint32_t *tradeoff);
/* 0 chooses, 1 core, 2 page engine, 4 third engine, 7 Asian pages */
ZOVAPI ZOVERR OcrSetOmniFontEngineMode(uint32_t mode);
ZOVAPI uint32_t OcrGetOmniFontEngineMode(void);
ZOVAPI ZOVERR OcrSetDefaultOcr(int32_t fillingMethod); /* tagFILLINGMETHOD */
ZOVAPI ZOVERR OcrGetDefaultOcr(int32_t *fillingMethod);
ZOVAPI ZOVERR OcrSetHCHK(HCHK check);
ZOVAPI ZOVERR OcrGetActualHCHK(HCHK *check);
ZOVAPI ZOVERR OcrSetAtmSort(uint8_t on); /* letters come in reading order */
ZOVAPI ZOVERR OcrZoneCut(uint32_t on);   /* kept, and without effect */
ZOVAPI ZOVERR OcrSetLA2(uint32_t value); /* language analysis: 0 as the spell check, 1 on, 2 off */
ZOVAPI ZOVERR OcrGetLA2(uint32_t *value);
ZOVAPI ZOVERR OcrSetLC2(uint32_t value); /* word checks while reading: 0 as the spell check, 1 on, 2 off */
ZOVAPI ZOVERR OcrGetLC2(uint32_t *value);
ZOVAPI ZOVERR OcrGetRejectWordNum(uint32_t *count); /* on the last page */

/* ---- the core engine: 203 where it is needed and not loaded ---- */

ZOVAPI ZOVERR OcrSetFaxed(uint32_t on); /* the page was sent by fax */
ZOVAPI ZOVERR OcrGetFaxed(uint32_t *on);
/* The next ones are kept for engines that look at them; the one that comes with the library does not. */
ZOVAPI ZOVERR OcrSetSureText(uint32_t on);
ZOVAPI ZOVERR OcrGetSureText(uint32_t *on);
ZOVAPI ZOVERR OcrSetTextSizes(int32_t capitals, int32_t small); /* heights of letters; 0 unknown */
ZOVAPI ZOVERR OcrGetTextSizes(int32_t *capitals, int32_t *small);
ZOVAPI ZOVERR OcrSetProporcText(int32_t proportional); /* -1 unknown */
ZOVAPI ZOVERR OcrGetProporcText(int32_t *proportional);
ZOVAPI ZOVERR OcrSetActualImage(HIMG image);

/* Shapes of letters that an engine has learnt, by the name of their file. The one that comes with the library learns
 * nothing: it answers 203, also as a value. Arguments are the engine's own. */
ZOVAPI ZOVERR OcrLoadTree(const char *name); /* null or "": none */
ZOVAPI ZOVERR OcrGetTree(char *buffer, uint32_t size);
ZOVAPI ZOVERR OcrSaveTree(const char *name);
ZOVAPI ZOVERR OcrGetTreeInfo(void);
ZOVAPI ZOVERR OcrEmptyTree(void);
ZOVAPI ZOVERR OcrStartLearn(uintptr_t first, uintptr_t second, uintptr_t third);
ZOVAPI ZOVERR OcrLinkShape(uintptr_t first, uintptr_t second, uintptr_t third);
ZOVAPI ZOVERR OcrRubShape(uintptr_t first, uintptr_t second, uintptr_t third);
ZOVAPI ZOVERR OcrDoLearn(uintptr_t first, uintptr_t second, uintptr_t third);
ZOVAPI ZOVERR OcrCheckLearn(uintptr_t first, uintptr_t second);
ZOVAPI uintptr_t OcrNextARTChar(uintptr_t character);
ZOVAPI uintptr_t OcrGetARTCharBitmap(uintptr_t character);
ZOVAPI uintptr_t OcrDelARTChar(uintptr_t character);
ZOVAPI uintptr_t OcrGetARTChar(uintptr_t character, uintptr_t second);
ZOVAPI uintptr_t OcrSetARTChar(uintptr_t character, uintptr_t second, uintptr_t third);

ZOVAPI ZOVERR OcrIsEnabled(uintptr_t feature); /* 1 or 0 */

/* Internal codes of letters with an accent: 0 when there is no such letter. Parts go to two uint8_t. */
ZOVAPI uintptr_t OcrCanComposeInternal(uintptr_t base, uintptr_t accent);
ZOVAPI uintptr_t OcrComposeInternal(uintptr_t base, uintptr_t accent);
ZOVAPI uintptr_t OcrDecomposeInternal(uintptr_t code, uintptr_t baseAddress, uintptr_t accentAddress);
ZOVAPI uintptr_t OcrInternalLength(uintptr_t textAddress);

/* Memory by its address; 0 when there is none. */
ZOVAPI uintptr_t OcrCoreAllocMem(uintptr_t size);
ZOVAPI uintptr_t OcrCoreReAllocMem(uintptr_t block, uintptr_t size);
ZOVAPI uintptr_t OcrCoreFreeMem(uintptr_t block);
ZOVAPI uintptr_t OcrCoreLockMem(uintptr_t block);
ZOVAPI uintptr_t OcrCoreUnlockMem(uintptr_t block);
ZOVAPI ZOVERR OcrCoreGetWarning(void);
ZOVAPI ZOVERR OcrCoreGetUsedmem(void);
ZOVAPI ZOVERR OcrTestRecognize(HIMG image, int32_t *out1, int32_t *out2, int32_t *out3); /* three times 0, and 203 */

/* ---- text output: 203 when the output module is not started ---- */

ZOVAPI ZOVERR OcrGetFirstTextFormat(char *buffer, uint32_t size);
ZOVAPI ZOVERR OcrGetNextTextFormat(char *buffer, uint32_t size);
ZOVAPI ZOVERR OcrSetTextFormat(const char *name);
ZOVAPI ZOVERR OcrGetTextFormat(char *buffer, uint32_t size);
ZOVAPI ZOVERR OcrGetTextFormatInfo(const char *name, TXTFORMATINFO *info);
/* Documents keep 0 and 3 the page's look, 1 its paragraphs, others only its text. */
ZOVAPI ZOVERR OcrSetOutputLevel(uint32_t level);
ZOVAPI ZOVERR OcrGetOutputLevel(uint32_t *level);
ZOVAPI ZOVERR OcrSetOutputParameters(const OUTDOCUMENT *document, const OUTPARAGRAPH *paragraph,
                                     const OUTCHARACTER *character, const OUTMARK *mark);
ZOVAPI ZOVERR OcrGetOutputParameters(OUTDOCUMENT *document, OUTPARAGRAPH *paragraph, OUTCHARACTER *character,
                                     OUTMARK *mark);

/* ---- spelling: 203 when the spell module is not started ---- */

ZOVAPI ZOVERR OcrSetUpSpell(HIMG image, HCHK check);
ZOVAPI ZOVERR OcrSpellSetupHCHK(uint32_t reserved);
/* The languages that have a dictionary; 2314 after the last. */
ZOVAPI ZOVERR OcrGetFirstSpLang(int32_t *language);
ZOVAPI ZOVERR OcrGetNextSpLang(int32_t *language);
ZOVAPI ZOVERR OcrSetSpLang(int32_t language); /* -2 automatic, -1 none */
ZOVAPI ZOVERR OcrGetSpLang(int32_t *language);
ZOVAPI ZOVERR OcrSetSpell(uint32_t on);
ZOVAPI ZOVERR OcrGetSpell(uint32_t *on);
ZOVAPI ZOVERR OcrSetCorrection(uint32_t on);
ZOVAPI ZOVERR OcrGetCorrection(uint32_t *on);
ZOVAPI ZOVERR OcrSetSuspect(uint32_t level); /* of SpellAll, spell.h: 0 marks nothing, 4 the most */
ZOVAPI ZOVERR OcrGetSuspect(uint32_t *level);
ZOVAPI ZOVERR OcrSetLA(uint32_t value); /* 0 or 1, until the next page sets it */
ZOVAPI ZOVERR OcrGetLA(uint32_t *value);
ZOVAPI ZOVERR OcrSetLC(uint32_t value); /* 0 or 1, until the next page sets it */
ZOVAPI ZOVERR OcrGetLC(uint32_t *value);
ZOVAPI ZOVERR OcrSetUserDictionary(const char *file, const char *section);
ZOVAPI ZOVERR OcrGetUserDictionary(char *file, uint32_t fileSize, char *section, uint32_t sectionSize);
ZOVAPI ZOVERR OcrSetVerticalDictionary(const char *file);
ZOVAPI ZOVERR OcrGetVerticalDictionary(char *file, uint32_t size);
ZOVAPI ZOVERR OcrSpellGetCorrWordNum(uint32_t *total, uint32_t *alternatives, uint32_t *confusions,
                                     uint32_t *wildcards);

/* Words, with the dictionaries of recognition; sizes in characters. */
ZOVAPI ZOVERR OcrSpCheckWord(const char16_t *word, uint32_t *found);
ZOVAPI ZOVERR OcrGetSpFirstSuggWord(const char16_t *word, char16_t *text, uint32_t size);
ZOVAPI ZOVERR OcrGetSpNextSuggWord(char16_t *text, uint32_t size);
ZOVAPI ZOVERR OcrSpellZoneWord(HCHK check, HIMG image, uint16_t zone, int32_t language, const char16_t *word,
                               uint32_t reserved, uint32_t *verdict, HDICT *dictionary);
ZOVAPI ZOVERR OcrSpellCheckSectionWord(const char *section, const char16_t *word, uint32_t *verdict);

/* Spell contexts and their user dictionaries, as in spell.h. */
ZOVAPI ZOVERR OcrInitSpLang(int32_t language, int16_t *handle);
ZOVAPI ZOVERR OcrCloseSpLang(int16_t handle);
ZOVAPI ZOVERR OcrSetCloseSpMode(uint32_t mode);
ZOVAPI ZOVERR OcrGetCloseSpMode(uint32_t *mode);
ZOVAPI ZOVERR OcrSpCheckInternalWord(const uint16_t *word, uint32_t length, int32_t *found, int16_t handle);
ZOVAPI ZOVERR OcrGetSpFirstSuggInternalWord(uint16_t *word, uint16_t *length, int16_t handle);
ZOVAPI ZOVERR OcrGetSpNextSuggInternalWord(uint16_t *word, uint16_t *length, int16_t handle);
ZOVAPI ZOVERR OcrSpellSectionWord(int16_t handle, const char *section, const uint16_t *word, uint32_t length,
                                  uint32_t *verdict);
ZOVAPI ZOVERR OcrSpellReplaceWord(int16_t handle, const char *section, const char16_t *word, char16_t *replacement,
                                  uint32_t size, uint32_t *verdict, uint32_t *replaced);
ZOVAPI ZOVERR OcrSpellGetLastReplacement(int16_t handle, const char *section, char16_t *replacement, uint32_t size,
                                         uint32_t *replaced);
ZOVAPI ZOVERR OcrSpellCreateSect(int16_t handle, const char *section);
ZOVAPI ZOVERR OcrSpellGetSectionIndex(int16_t handle, const char *section, uint32_t *index);
ZOVAPI ZOVERR OcrSpellGetSectNum(int16_t handle, uint32_t *count);
ZOVAPI ZOVERR OcrSpellGetSect(int16_t handle, uint32_t index, char *name, uint32_t size);
ZOVAPI ZOVERR OcrSpellGetSectWordNum(int16_t handle, uint32_t index, uint32_t *count);
ZOVAPI ZOVERR OcrSpellGetSectWord(int16_t handle, uint32_t index, uint32_t wordIndex, char16_t *word, uint32_t size,
                                  uint32_t *attributes, char16_t *replacement, uint32_t replacementSize);
ZOVAPI ZOVERR OcrSpellGetSectLatestInsertPos(int16_t handle, uint32_t index, int32_t *position);

/* ---- marks on letters that an image has: large initials (LETTER::marks), and what stands above or below its line
 * (LETTER::style) ---- */

ZOVAPI ZOVERR FlagDropCapLetters(HIMG image);
ZOVAPI ZOVERR FlagIndexLetters(HIMG image);

/* ---- settings of the other engines; kept whether the engine is there or not ---- */

/* RM_... of the engines that a vote of this mode asks */
ZOVAPI ZOVERR OcrSetVote(uint32_t mode, const uint32_t *modules, uint32_t count);
ZOVAPI ZOVERR OcrGetVote(uint32_t mode, uint32_t *modules, uint32_t *count);
ZOVAPI ZOVERR OcrGetDot9Qty(uint8_t *quality); /* of the last dot-matrix print; 1 good */
ZOVAPI ZOVERR OcrBarGetTypeName(int32_t type, const char **name);
ZOVAPI ZOVERR OcrBarSetEnabled(const uint32_t *types); /* 19 flags */
ZOVAPI ZOVERR OcrBarGetEnabled(uint32_t *types);
ZOVAPI ZOVERR OcrBarGetLastType(uint32_t *type);
/* Hand print. box: an HNR_BOXDATA, or null; spaces: 1 when there are spaces between words. */
ZOVAPI ZOVERR OcrICRSetParams(const int32_t *box, uint32_t spaces);
ZOVAPI ZOVERR OcrICRGetParams(int32_t *box, uint32_t *spaces);
ZOVAPI ZOVERR OcrICRSetMethod(uint32_t method); /* 0 normal, 1 safe */
ZOVAPI ZOVERR OcrICRGetMethod(uint32_t *method);
ZOVAPI ZOVERR OcrICRSetDatabase(uint32_t database); /* digits as written in 0 Europe, 1 the USA */
ZOVAPI ZOVERR OcrICRGetDatabase(uint32_t *database);
/* The second engine for it. record: an ICR2PLUS, or null; accuracy: 0 poor, 1 firm, 2 depends. */
ZOVAPI ZOVERR OcrICR2SetParams(const void *record, uint32_t accuracy, uint8_t confidence);
ZOVAPI ZOVERR OcrICR2GetParams(void *record, uint32_t *accuracy, uint8_t *confidence);
ZOVAPI ZOVERR OcrICR2SetSR(uint32_t spaces); /* 1 when there are spaces between words */
ZOVAPI ZOVERR OcrICR2GetSR(uint32_t *spaces);
ZOVAPI ZOVERR OcrSetICR2KBParam(uint32_t knowledgeBase);
/* Ticked boxes. fill: 1 when a box that is filled in is not ticked; frame: 0 finds out, 1 none, 2 has one; sensitivity:
 * 0 normal to 3 lowest. */
ZOVAPI ZOVERR OcrOmrSetParams(uint32_t fill, uint32_t frame, int32_t sensitivity);
ZOVAPI ZOVERR OcrOmrGetParams(uint32_t *fill, uint32_t *frame, int32_t *sensitivity);

/* Asian pages. Languages: Japanese, simplified Chinese, traditional Chinese, Korean. Formats of the document that the
 * engine writes: text, XML, RTF. */
ZOVAPI ZOVERR OcrAsnSetLanguages(uint32_t language, uint32_t fullCharacterSet);
ZOVAPI ZOVERR OcrAsnGetLanguages(uint32_t *language, uint32_t *fullCharacterSet);
ZOVAPI ZOVERR OcrAsnSetSettings(uint32_t format, uint32_t detailedXml, uint32_t verticalPunctuation, uint32_t flag);
ZOVAPI ZOVERR OcrAsnGetSettings(uint32_t *format, uint32_t *detailedXml, uint32_t *verticalPunctuation, uint32_t *flag);
/* As ZovDetectImgSkew; 203 without that engine. */
ZOVAPI ZOVERR OcrAsianDetectSkewAndOrientation(HIMG image, int32_t *slope, int32_t *rotation);

/* One of these engines alone over the zones that are its own: the letters go to the image. */
ZOVAPI ZOVERR OcrIcrPass(HIMG image, STATISTIC *statistics, LPCALLBACKFN progress);
ZOVAPI ZOVERR OcrIcr2Pass(HIMG image, STATISTIC *statistics, LPCALLBACKFN progress);
ZOVAPI ZOVERR OcrOmrPass(HIMG image, STATISTIC *statistics, LPCALLBACKFN progress);
ZOVAPI ZOVERR OcrBarPass(HIMG image, STATISTIC *statistics, LPCALLBACKFN progress);
ZOVAPI ZOVERR OcrBraillePass(HIMG image, STATISTIC *statistics, LPCALLBACKFN progress);

/* Plug-ins: 204 when there is none or no further one. The names stay the library's. */
ZOVAPI ZOVERR OcrGetFirstPlugIn(const char **name, uint32_t *id, uint32_t *version);
ZOVAPI ZOVERR OcrGetNextPlugIn(const char **name, uint32_t *id, uint32_t *version);
ZOVAPI ZOVERR OcrGetFirstImgPlugIn(const char **name, uint32_t *id, uint32_t *version);
ZOVAPI ZOVERR OcrGetNextImgPlugIn(const char **name, uint32_t *id, uint32_t *version);
ZOVAPI ZOVERR OcrSetPlugInSTS(uint32_t plugIn, uint32_t reserved); /* starts it once */
ZOVAPI ZOVERR OcrFilterImg(HIMG *image, uint32_t plugIn);          /* a new image takes the old one's place */

#endif
