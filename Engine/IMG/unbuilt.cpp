// Functions on images that have no body yet. Each answers a failure, so that a caller never takes the missing work
// for a result; an entry leaves this file when its function arrives.

#include "img.h"
#include "imgapi.h"

#pragma GCC diagnostic ignored "-Wunused-parameter"

static constexpr ZOVERR Missing = ZOV_NOT_LOADED;

void ImgInitTls(IMG_TLS *tls) {}
ZOVERR ImgInit(void) { return Missing; }
ZOVERR ImgQuit(void) { return Missing; }
ZOVERR ImgGetVer(int32_t *version) { return Missing; }
ZOVERR GetImgErrorCode(void) { return Missing; }
int32_t SetImgErrorCode(ZOVERR code) { return 0; }
ZOVERR RetImgErrorCode(ZOVERR code) { return Missing; }
ZOVERR ImgSetCallback(LPCALLBACKFN callback) { return Missing; }
ZOVERR ImgCallback(int32_t percent, int32_t stage) { return Missing; }
ZOVERR PreprocCallback(void) { return Missing; }
ZOVERR ImgSetDefault(void) { return Missing; }
ZOVERR ImgGetAllSettings(char **text) { return Missing; }
ZOVERR ImgChangeSetting(char *line) { return Missing; }
ZOVERR ImgChangeAllSettings(char *text) { return Missing; }
ZOVERR ImgFreeSettingsBuffer(void) { return Missing; }
ZOVERR ImgSetImagesource(int32_t source) { return Missing; }
ZOVERR ImgGetImagesource(int32_t *source) { return Missing; }
ZOVERR ImgSetMemory(void *bits, const IMG_INFO *info) { return Missing; }
ZOVERR ImgGetMemory(void **bits, IMG_INFO *info) { return Missing; }
ZOVERR ImgSetBinMethode(int32_t mode) { return Missing; }
ZOVERR ImgGetBinMethode(int32_t *mode) { return Missing; }
ZOVERR ImgSetThresholding(int32_t mode) { return Missing; }
ZOVERR ImgGetThresholding(int32_t *mode) { return Missing; }
ZOVERR ImgSetBrightness(int32_t brightness) { return Missing; }
ZOVERR ImgGetBrightness(int32_t *brightness) { return Missing; }
ZOVERR ImgSetThreshold(int32_t threshold) { return Missing; }
ZOVERR ImgGetThreshold(int32_t *threshold) { return Missing; }
ZOVERR ImgSetResolEnhancement(int32_t mode) { return Missing; }
ZOVERR ImgGetResolEnhancement(int32_t *mode) { return Missing; }
ZOVERR ImgSetInvert(int32_t mode) { return Missing; }
ZOVERR ImgGetInvert(int32_t *mode) { return Missing; }
ZOVERR ImgSetDeskew(int32_t mode) { return Missing; }
ZOVERR ImgGetDeskew(int32_t *mode) { return Missing; }
ZOVERR ImgSetSlope(int32_t slope) { return Missing; }
ZOVERR ImgGetSlope(int32_t *slope) { return Missing; }
ZOVERR ImgSetRotation(int32_t rotation) { return Missing; }
ZOVERR ImgGetRotation(int32_t *rotation) { return Missing; }
ZOVERR ImgSetStretchMode(int32_t mode) { return Missing; }
ZOVERR ImgGetStretchMode(int32_t *mode) { return Missing; }
ZOVERR ImgSetLineOrder(int32_t order) { return Missing; }
ZOVERR ImgGetLineOrder(int32_t *order) { return Missing; }
ZOVERR ImgSetLinePadding(int32_t bytes) { return Missing; }
ZOVERR ImgGetLinePadding(int32_t *bytes) { return Missing; }
ZOVERR ImgSetRGBOrder(int32_t order) { return Missing; }
ZOVERR ImgGetRGBOrder(int32_t *order) { return Missing; }
ZOVERR ImgSetDespeckle(int32_t on) { return Missing; }
ZOVERR ImgGetDespeckle(int32_t *on) { return Missing; }
ZOVERR ImgSetReconstAngle(int32_t angle) { return Missing; }
ZOVERR ImgGetReconstAngle(int32_t *angle) { return Missing; }
ZOVERR ImgSetInterpolation(int32_t on) { return Missing; }
ZOVERR ImgGetInterpolation(int32_t *on) { return Missing; }
ZOVERR ImgSetDeskewPaddingValue(int32_t value) { return Missing; }
ZOVERR ImgGetDeskewPaddingValue(int32_t *value) { return Missing; }
ZOVERR ImgLoad(HIMG *out) { return Missing; }
ZOVERR ImgNew(int32_t width, int32_t height, int32_t xres, int32_t yres, uint16_t bitsPerPixel, HIMG *out) { return Missing; }
ZOVERR ImgCreateFromBuffer(int32_t width, int32_t height, int32_t xres, int32_t yres, uint16_t bitsPerPixel, void *bits, int32_t bytesPerLine, const uint8_t *palette, HIMG *out) { return Missing; }
ZOVERR ImgFree(HIMG image) { return Missing; }
ZOVERR ImgGetInfo(HIMG image, IMG_INFO *info) { return Missing; }
ZOVERR ImgSetPalette(HIMG image, const uint8_t *palette) { return Missing; }
ZOVERR ImgIsPalette(HIMG image, int32_t *answer) { return Missing; }
ZOVERR ImgGetPalette(HIMG image, uint8_t *palette) { return Missing; }
ZOVERR ImgLockBitmap(HIMG image, void **bits) { return Missing; }
ZOVERR ImgUnlockBitmap(HIMG image) { return Missing; }
ZOVERR ImgFreeZoneBuffer(HIMG image) { return Missing; }
ZOVERR ImgAttachText(HIMG image, LETTER *letters, int32_t count) { return Missing; }
ZOVERR ImgDetachText(HIMG image, LETTER **letters, int32_t *count) { return Missing; }
ZOVERR ImgGetText(HIMG image, LETTER **letters, int32_t *count) { return Missing; }
ZOVERR ImgSetPathName(HIMG image, const char *name, int32_t page) { return Missing; }
ZOVERR ImgGetPathName(HIMG image, char *name, int32_t size, int32_t *page) { return Missing; }
ZOVERR ImgGetGrayPathName(HIMG image, char *name, int32_t size, int32_t *page) { return Missing; }
ZOVERR ImgInvertArea(HIMG image, const RECT *rect) { return Missing; }
ZOVERR ImgClearArea(HIMG image, const RECT *rect) { return Missing; }
ZOVERR ImgGetArea(HIMG image, const RECT *rect, const SIZE *size, IMG_INFO *info, void **bits) { return Missing; }
ZOVERR ImgRotateArea(HIMG image, const RECT *rect, int32_t rotation, IMG_INFO *info, void **bits) { return Missing; }
ZOVERR ImgFreeArea(void *bits) { return Missing; }
ZOVERR ImgPutArea(const IMG_INFO *info, const void *bits, HIMG image, int32_t x, int32_t y, const SIZE *size) { return Missing; }
ZOVERR ImgTransform(HIMG image, const RECT *rect, const SIZE *size, uint16_t bitsPerPixel, HIMG *out) { return Missing; }
ZOVERR ImgTransformPalette(HIMG image, const RECT *rect, const SIZE *size, HIMG *out) { return Missing; }
ZOVERR ImgTransformRegion(HIMG image, const RECT *rects, int32_t count, const SIZE *size, uint16_t bitsPerPixel, HIMG *out) { return Missing; }
ZOVERR ImgConvert2BW(HIMG image, int32_t mode, uint16_t brightness, uint16_t threshold, int32_t enhancement, HIMG *out) { return Missing; }
ZOVERR ImgCamera2BW(HIMG image, int32_t unused, int32_t enhancement, HIMG *out) { return Missing; }
ZOVERR ImgConvert2Gray(HIMG image, HIMG *out) { return Missing; }
ZOVERR ImgDetectThreshold(HIMG image, const RECT *rect, uint16_t *threshold) { return Missing; }
ZOVERR ImgBinarizeRect(HIMG image, const RECT *rect, int32_t mode, uint16_t brightness, uint16_t threshold, int32_t enhancement, HIMG *out) { return Missing; }
ZOVERR ImgGetBinImg(HIMG image, HIMG *out) { return Missing; }
ZOVERR ImgGetOCRImg(HIMG image, HIMG *out) { return Missing; }
ZOVERR ImgGetGrayImg(HIMG image, HIMG *out) { return Missing; }
ZOVERR ImgConvertZones2BW(HIMG image) { return Missing; }
ZOVERR ImgStartRead(HIMG image, const RECT *rect, int32_t rotation, void **handle, uint16_t *bytesPerLine) { return Missing; }
ZOVERR ImgLineRead(void *handle, uint8_t *line) { return Missing; }
ZOVERR ImgStopRead(void *handle) { return Missing; }
ZOVERR ImgStartWrite(const IMG_INFO *info, void **handle) { return Missing; }
ZOVERR ImgLineWrite(void *handle, const uint8_t *line) { return Missing; }
ZOVERR ImgStopWrite(void *handle, HIMG *out) { return Missing; }
ZOVERR ImgStartConv(SIZE size, uint16_t bitsPerPixel, SIZE resolution, int32_t flags, void **handle) { return Missing; }
ZOVERR ImgStartConvP(SIZE size, uint16_t bitsPerPixel, SIZE resolution, int32_t flags, const uint8_t *palette, void **handle) { return Missing; }
ZOVERR ImgLineConv(void *handle, const uint8_t *line) { return Missing; }
ZOVERR ImgStopConv(void *handle, HIMG *out) { return Missing; }
ZOVERR ImgPreprocess(HIMG image) { return Missing; }
ZOVERR ImgDetectSkew(HIMG image, int32_t *slope, int32_t *rotation) { return Missing; }
ZOVERR ImgRotate(HIMG image, int32_t rotation) { return Missing; }
ZOVERR ImgDeskew(HIMG image, int32_t slope) { return Missing; }
ZOVERR ImgDeskewV(HIMG image, POINT slope, int32_t limit) { return Missing; }
ZOVERR ImgFaxCorrection(HIMG image) { return Missing; }
ZOVERR ImgAskFaxCorrection(HIMG image, int32_t *answer) { return Missing; }
ZOVERR ImgAskInversion(HIMG image, int32_t *answer) { return Missing; }
ZOVERR ImgAskSlope(HIMG image, int32_t *slope) { return Missing; }
ZOVERR ImgAskRotation(HIMG image, int32_t *rotation) { return Missing; }
ZOVERR ImgGetPreproc(HIMG image, IMG_PREPROC *done) { return Missing; }
ZOVERR ImgDoPreproc(HIMG image, const IMG_PREPROC *steps) { return Missing; }
int32_t SetImgErrorCode(ZOVERR code, const char *file) { return 0; }
int32_t SetImgErrorCode() { return 0; }
ZOVERR ImgStartWrite(const IMG_INFO *info, CImage *image, void **handle) { return Missing; }
CImage *GetBinImg(CImage *image, int32_t mode) { return nullptr; }
ZOVERR ImgConvertRect2BW(CImage *image, const RECT *rect) { return Missing; }
ZOVERR ImgBinarizeInZones(CImage *image, CImage **out) { return Missing; }
int32_t GetDeskewFillValue(const CImage *image) { return 0; }
ZOVERR ImgStdFax(CImage *image, HIMG *out, int32_t smooth) { return Missing; }
ZOVERR ImgDup(CImage *out, CImage *image, const RECT *rect) { return Missing; }
ZOVERR ImgDup_Old(CImage *out, CImage *image, const RECT *rect) { return Missing; }
ZOVERR Img3_2_Res(CImage *out, CImage *image, const RECT *rect) { return Missing; }
ZOVERR Img3_2_Res_Old(CImage *out, CImage *image, const RECT *rect) { return Missing; }
void ImgGetGrayWeights(uint32_t *red, uint32_t *green, uint32_t *blue) {}
void ImageSetCreateImgCallback(CreateImgCallback callback) {}
CreateImgCallback ImageGetCreateImgCallback(void) { return nullptr; }
CImage *ImageNew(void) { return nullptr; }
int32_t ImageRotate(CImage *image, int32_t rotation) { return 0; }
void ClearRect(uint8_t *bits, uint32_t bytesPerLine, const RECT *rect) {}
void CopyBits(uint8_t *destination, const uint8_t *source, int32_t offset, int32_t bits) {}
void CopyBitSpan(uint8_t *destination, int32_t destinationBit, const uint8_t *source, int32_t sourceBit, int32_t bits) {}
ZOVERR StartReadB(CImage *image, const RECT *rect, int32_t rotation, void **handle) { return Missing; }
ZOVERR ReadB(void *handle, uint8_t *out) { return Missing; }
ZOVERR StartWriteB(CImage *image, const RECT *rect, void **handle) { return Missing; }
ZOVERR WriteB(void *handle, const uint8_t *line) { return Missing; }
ZOVERR StopB(void *handle) { return Missing; }
ZOVERR VRunsInit(uint8_t *bits, uint32_t bytesPerLine, uint32_t lines) { return Missing; }
ZOVERR VRunsOpenRect(const RECT *rect) { return Missing; }
int32_t VRuns(int32_t *runs, int32_t maximum) { return 0; }
void VRunsCloseRect(void) {}
void VRunsQuit(void) {}
CTable *ImgNewTable(const SIZE *size, const SIZE *resolution, int32_t capacity) { return nullptr; }
void ImgDeleteTable(CTable *table) {}
CTable::CTable(const SIZE &size, const SIZE &resolution, int32_t capacity) {}
ZOVERR CTable::GetCellInfo(int32_t cell, CELL_INFO *info) const { return Missing; }
ZOVERR CTable::SetCellColor(int32_t cell, ZOV_COLOR color) { return Missing; }
ZOVERR CTable::GetCellColor(int32_t cell, ZOV_COLOR *color) const { return Missing; }
ZOVERR CTable::SetCellReference(int32_t cell, int32_t reference) { return Missing; }
ZOVERR CTable::InsertCell(const CELL_INFO *info) { return Missing; }
ZOVERR CTable::Sort() { return Missing; }
ZOVERR CTable::VSort() { return Missing; }
int32_t CTable::Resize(POINT shift, SIZE size) { return 0; }
int32_t CTable::Rescale(SIZE size) { return 0; }
ZOVERR CTable::Rotate(int32_t rotation) { return Missing; }
ZOVERR CTable::SelectCell(int32_t cell) { return Missing; }
ZOVERR CTable::SelectCells(const RECT *rect) { return Missing; }
ZOVERR CTable::EndSelection() { return Missing; }
ZOVERR CTable::GetSelectedRect(RECT *rect) { return Missing; }
ZOVERR CTable::MergeCells() { return Missing; }
ZOVERR CTable::SplitCells(int32_t vertical, int32_t position, uint8_t width, uint8_t style, SplitCallback callback, void *data) { return Missing; }
ZOVERR CTable::SetBorderWidth(int32_t cell, int32_t side, uint8_t width, uint8_t style) { return Missing; }
ZOVERR CTable::GetPointInfo(POINT point, int32_t toleranceX, int32_t toleranceY, int32_t *cell, int32_t *side) { return Missing; }
ZOVERR CTable::GetTabPosition(POINT point, int32_t *x) { return Missing; }
ZOVERR CTable::DragBorder(int32_t cell, int32_t side, int32_t &position, int32_t &start, int32_t &end, int32_t &minimum, int32_t &maximum) { return Missing; }
ZOVERR CTable::MoveBorder(int32_t cell, int32_t side, int32_t position) { return Missing; }
void CTable::NormalizeCellBorder() {}
ZOVERR CTable::StartNextBorder() { return Missing; }
ZOVERR CTable::GetNextBorder(POINT *from, POINT *to, uint8_t *width) { return Missing; }
ZOVERR CTable::StartNextHSplitter() { return Missing; }
ZOVERR CTable::GetNextHSplitter(int32_t &y) { return Missing; }
ZOVERR CTable::GetNextHSplitter(int32_t &y, int32_t &start, int32_t &end, int32_t &firstCell, uint8_t &style) { return Missing; }
ZOVERR CTable::StartPrevHSplitter() { return Missing; }
ZOVERR CTable::GetPrevHSplitter(int32_t &y, int32_t &start, int32_t &end, int32_t &firstCell, uint8_t &style) { return Missing; }
ZOVERR CTable::GetNumRows(int32_t &rows) { return Missing; }
ZOVERR CTable::GetHSplitters(int32_t *ys) { return Missing; }
ZOVERR CTable::StartNextVSplitter() { return Missing; }
ZOVERR CTable::GetNextVSplitter(int32_t &x, int32_t &start, int32_t &end) { return Missing; }
ZOVERR CTable::GetNumColumns(int32_t &columns) { return Missing; }
ZOVERR CTable::GetVSplitters(int32_t *xs) { return Missing; }
ZOVERR CTable::DeleteVSplitter(int32_t x, int32_t y0, int32_t y1) { return Missing; }
ZOVERR CTable::DeleteHSplitter(int32_t y, int32_t *done) { return Missing; }
CZone::CZone() {}
CZone::CZone(const tagZONE &zone) {}
CZone::CZone(const CZone &zone) {}
CZone &CZone::operator=(const tagZONE &zone) { return *this; }
CZone &CZone::operator=(const CZone &zone) { return *this; }
void CZone::Attach(CZone &zone) {}
void CImage::Init() {}
void CImage::Quit() {}
CImage *CImage::CheckHandle(HIMG handle) { return nullptr; }
int64_t CImage::CalcLineSize(SIZE size, uint16_t bitsPerPixel) { return 0; }
int64_t CImage::CalcBitmapSize(SIZE size, uint16_t bitsPerPixel) { return 0; }
void CImage::CompressAll() {}
CImage::CImage() {}
CImage::CImage(int32_t registered) {}
CImage::~CImage() {}
const char *CImage::GetClassNameA(int32_t level) const { return nullptr; }
CImage *CImage::ImageConstructor(int32_t registered) const { return nullptr; }
bool CImage::IsBitmap() const { return 0; }
int32_t CImage::Attach(CImage &source) { return 0; }
int32_t CImage::Attach(const tagIMAGE &bitmap) { return 0; }
int32_t CImage::Detach(tagIMAGE &bitmap) { return 0; }
int32_t CImage::Create(SIZE size, SIZE resolution, uint16_t bitsPerPixel) { return 0; }
int32_t CImage::Free() { return 0; }
int32_t CImage::Compress() { return 0; }
int32_t CImage::Decompress() { return 0; }
int32_t CImage::AttachBitmap(CImage &source) { return 0; }
const char *CImage::GetAllocClassName() const { return nullptr; }
int32_t CImage::RectValidate(const RECT *rect) const { return 0; }
uint8_t *CImage::LockBitmap() { return nullptr; }
int32_t CImage::UnlockBitmap() { return 0; }
uint8_t *CImage::GetBitmapAddress() const { return nullptr; }
uint8_t *CImage::GetLineAddress(int32_t y) const { return nullptr; }
uint8_t CImage::SetFormat(uint8_t format) { return 0; }
uint32_t CImage::SetPaddingValue(uint32_t value) { return 0; }
int32_t CImage::GetPalette(uint8_t *palette) const { return 0; }
int32_t CImage::SetPalette(const uint8_t *palette) { return 0; }
ZOV_COLOR CImage::SetTransparentColor(ZOV_COLOR color) { return 0; }
ZOV_COLOR CImage::SetPageColor(ZOV_COLOR color) { return 0; }
int32_t CImage::CopyRect(const RECT *rect, CImage *source, const RECT *sourceRect, int32_t stretchMode) { return 0; }
int32_t CImage::GetImageArea(CImage *source, const RECT *rect, const SIZE *size, int32_t stretchMode) { return 0; }
int32_t CImage::ConvertImageArea(CImage *source, uint16_t bitsPerPixel, const RECT *rect) { return 0; }
int32_t CImage::RotateImageArea(CImage *source, const RECT *rect, int32_t rotation) { return 0; }
int32_t CImage::ClearRect(const RECT *rect) { return 0; }
int32_t CImage::SetRect(const RECT *rect) { return 0; }
int32_t CImage::InvertRect(const RECT *rect) { return 0; }
uint8_t CImage::GetPixel(int32_t x, int32_t y) { return 0; }
uint8_t CImage::SetPixel(int32_t x, int32_t y, uint8_t value) { return 0; }
int32_t CImage::FlipVertical() { return 0; }
int32_t CImage::FlipHorizontal() { return 0; }
LineReader *CImage::StartRead(const RECT *rect, int32_t *bytesPerLine, int32_t rotation, int32_t exchangeColors) { return nullptr; }
int32_t CImage::LineRead(LineReader *reader, uint8_t *out) { return 0; }
void CImage::StopRead(LineReader *reader) {}
LineWriter *CImage::StartWrite(SIZE size, SIZE resolution, uint16_t bitsPerPixel, int32_t compress, int32_t flags, int32_t grey, uint32_t weight1, uint32_t weight2, uint32_t weight3) { return nullptr; }
int32_t CImage::LineWrite(LineWriter *writer, const uint8_t *line) { return 0; }
int32_t CImage::StopWrite(LineWriter *writer) { return 0; }
int32_t CImage::SetPathName(const char *name, int32_t page) { return 0; }
const char *CImage::GetPathName() const { return nullptr; }
int32_t CImage::GetPathName(const char **name, int32_t *page) const { return 0; }
void CImage::SetRotation(uint8_t quarterTurns) {}
void CImage::SetSlope(int32_t slope) {}
void CImage::SetInversion(int32_t on) {}
void CImage::SetFaxCorrection() {}
void CImage::SetModifiedFlag(int32_t on) {}
void CImage::SetBookSide(uint8_t side) {}
void CImage::SetPdfInfo(PDFINFO *info) {}
void CImage::AttachPdfInfo(CImage *source) {}
int32_t CImage::AttachBin(CImage *bin, float factor, uint16_t mode) { return 0; }
CImage *CImage::DetachBin() { return nullptr; }
int32_t CImage::Attach(LETTER *letters, int32_t count) { return 0; }
LETTER *CImage::Detach(int32_t *count) { return nullptr; }
LETTER *CImage::GetText(int32_t *count) const { return nullptr; }
LETTER *CImage::InsertLetter(int32_t index, const LETTER *letter) { return nullptr; }
LETTER *CImage::DeleteLetters(int32_t index, int32_t count) { return nullptr; }
int32_t CImage::InsertZone(int32_t i, const tagZONE *zone) { return 0; }
int32_t CImage::DeleteZone(int32_t i) { return 0; }
int32_t CImage::ReorderZones(int32_t from, int32_t to) { return 0; }
int32_t CImage::FreeZoneBuffer() { return 0; }
int32_t CImage::ResizeZone(int32_t i, const RECT *rect) { return 0; }
int32_t CImage::RescaleZone(int32_t i, const RECT *rect) { return 0; }
void CImage::RotateZones(int32_t rotation) {}
int32_t CImage::DeskewZones(const POINT *slope, int32_t limit) { return 0; }
void CImage::SetZoneChkSect(int32_t i, const char *section) {}
void CImage::SetZoneParams(int32_t i, const void *params, int32_t bytes) {}
void CImage::SetZoneLang(int32_t i, int32_t language1, int32_t language2) {}
void CImage::SetZoneColor(int32_t i, uint8_t b0, uint8_t b1, uint8_t b2, uint8_t b3) {}
void CImage::SetZoneLineWidth(int32_t i, uint8_t width) {}
void CImage::SetZoneLineStyle(int32_t i, uint8_t style) {}
CTable *CImage::GetTableInfo(int32_t i) const { return nullptr; }
int32_t CImage::Attach(int32_t zone, CTable *table) { return 0; }
ZOVERR CImage::SaveTableInfo(uint32_t file, int32_t select, uint32_t userdata) const { return Missing; }
ZOVERR CImage::LoadTableInfo(uint32_t file, int32_t first) { return Missing; }
CImage::CImage(const CImage &image) {}
CImage::CImage(const tagIMAGE &bitmap) {}
CImage &CImage::operator=(CImage &image) { return *this; }
CImage &CImage::operator=(const tagIMAGE &bitmap) { return *this; }
uint8_t *CImage::AllocBitmap(size_t bytes) { return nullptr; }
uint8_t *CImage::ReAllocBitmap(size_t bytes) { return nullptr; }
void CImage::FreeBitmap() {}
int32_t CImage::SetAutoCompress(int32_t registered) { return 0; }
int32_t CImage::AllocZoneBuffer(int32_t count) { return 0; }
int32_t CImage::ReAllocZoneBuffer(int32_t count) { return 0; }
int32_t CImage::Scale2Gray(const RECT *rect, CImage *source, const RECT *sourceRect, uint16_t maxGray) { return 0; }
void CImage::clearCompression() {}
void CImage::moveBitmap(CImage &source) {}
