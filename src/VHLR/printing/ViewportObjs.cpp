/*
 * Stores, restores, draws and indexes the records of a display list. Each record names its fields
 * once, in transfer(), and the Payload passed in decides whether they are measured, copied out or
 * copied in, so the three can't get out of step. The order of the fields there is the file format.
 * A record from a file is made by create() and then filled by load(), and it may be used only if
 * load() returned true.
 */
#include "VHLR/printing/ViewportObjs.h"

#include <bit>
#include <cstring>

#include "VHLR/printing/GContextVhlr.h"
#include "pictor/draw/GOutput.h"

// Values are copied byte for byte, so the machine's own byte order becomes that of the file.
static_assert(std::endian::native == std::endian::little, "stored numbers are little-endian");

// The payloads

class GContextVhlrViewportObj::Payload {
 public:
  Payload() = default;  // measures
  explicit Payload(char* to) : m_to(to) {}
  Payload(char const* from, int size) : m_from(from), m_isRead(true), m_left(size) {}

  template <class T>
  void value(T& value) {
    bytes(&value, sizeof(T));
  }
  template <class T>
  void values(Arr<T>& values) {
    bytes(values.data(), values.size() * sizeof(T));
  }
  // Gives the array the size that is read.
  template <class T>
  void count(Arr<T>& values) {
    int count = values.size();
    value(count);
    if (!m_isRead) return;
    // Checked before the array grows: with 24 bytes left at most one double[3] is allowed, so a
    // damaged count can't ask for a huge array.
    require(count >= 0 && count <= m_left / int(sizeof(T)));
    if (m_isSound) values.resize(count);
  }
  // Once false, the state stays false. It matters to reading alone; measuring and writing carry on
  // regardless.
  void require(bool condition) { m_isSound &= condition; }

  int getSize() const { return m_size; }
  bool isReadWhole() const { return m_isSound && m_left == 0; }

 private:
  void bytes(void* data, size_t size) {
    if (m_isRead) {
      require(size <= size_t(m_left));
      // After the first failure nothing more is copied; the fields that follow keep what they had.
      if (!m_isSound) return;
      m_left -= int(size);
    }
    // An empty array may have a null pointer, which memcpy doesn't allow even for no bytes.
    if (size) {
      if (m_isRead) std::memcpy(data, m_from + m_size, size);
      if (m_to) std::memcpy(m_to + m_size, data, size);
    }
    // Serves as the offset of the next value and, at the end, as the measured size.
    m_size += int(size);
  }

  char* m_to = nullptr;
  char const* m_from = nullptr;
  bool const m_isRead = false;
  int m_left = 0;
  int m_size = 0;
  bool m_isSound = true;
};

// Measuring and writing leave the record as it is.

int GContextVhlrViewportObj::getSize() const {
  Payload payload;
  const_cast<GContextVhlrViewportObj*>(this)->transfer(payload);
  return payload.getSize();
}

void GContextVhlrViewportObj::save(char* to) const {
  Payload payload(to);
  const_cast<GContextVhlrViewportObj*>(this)->transfer(payload);
}

bool GContextVhlrViewportObj::load(char const* from, int size) {
  Payload payload(from, size);
  transfer(payload);
  return payload.isReadWhole();
}

void GContextVhlrViewportColor::transfer(Payload& payload) { payload.value(m_color); }
void GContextVhlrViewportLineWidth::transfer(Payload& payload) { payload.value(m_lineWidth); }
// Two dashes take 4 + 4 + 16 = 24 bytes: the code, the count and the values.
void GContextVhlrViewportLinePattern::transfer(Payload& payload) {
  payload.value(m_code);
  payload.count(m_dashes);
  payload.values(m_dashes);
}
void GContextVhlrViewportLine::transfer(Payload& payload) {
  payload.value(m_p0);
  payload.value(m_p1);
  payload.value(m_params);
}
void GContextVhlrViewportPolyline::transfer(Payload& payload) {
  payload.count(m_points);
  payload.values(m_points);
  payload.value(m_params);
}
void GContextVhlrViewportPoint::transfer(Payload& payload) { payload.value(m_pnt); }
void GContextVhlrViewportRasterOperation::transfer(Payload& payload) { payload.value(m_code); }
void GContextVhlrViewportEntId::transfer(Payload& payload) { payload.value(m_entId); }
void GContextVhlrViewportFaceId::transfer(Payload& payload) { payload.value(m_faceId); }

// Whoever draws the loops takes their points one after the other.
static bool haveLoopsPoints(Arr<int> const& counts, int numPoints) {
  // Taking each count from the rest avoids a sum that could overflow. With 8 points, {4, 3} passes
  // and leaves 1 over; {4, 5} fails because only 4 are left for the 5.
  for (int const count : counts) {
    if (count < 0 || count > numPoints) return false;
    numPoints -= count;
  }
  return true;
}

void GContextVhlrViewportRegion::transfer(Payload& payload) {
  // The three counts come before the three arrays. One loop of 4 points without uvs takes 12 + 4 +
  // 96 = 112 bytes.
  payload.count(m_counts);
  payload.count(m_points);
  payload.count(m_uvs);
  payload.values(m_counts);
  payload.values(m_points);
  payload.values(m_uvs);
  payload.require(haveLoopsPoints(m_counts, m_points.size()));
  payload.require(m_uvs.empty() || m_uvs.size() == m_points.size());
}

// The type numbers are stored in files, so a new kind of record needs a case here before it can be
// read back.
Owner<GContextVhlrViewportObj> GContextVhlrViewportObj::create(int type) {
  switch (type) {
    case VOT_COLOR:
      return Owner<GContextVhlrViewportObj>(new GContextVhlrViewportColor);
    case VOT_LINE_WIDTH:
      return Owner<GContextVhlrViewportObj>(new GContextVhlrViewportLineWidth);
    case VOT_LINE_PATTERN:
      return Owner<GContextVhlrViewportObj>(new GContextVhlrViewportLinePattern);
    case VOT_LINE:
      return Owner<GContextVhlrViewportObj>(new GContextVhlrViewportLine);
    case VOT_POLYLINE:
      return Owner<GContextVhlrViewportObj>(new GContextVhlrViewportPolyline);
    case VOT_REGION:
      return Owner<GContextVhlrViewportObj>(new GContextVhlrViewportRegion);
    case VOT_POINT:
      return Owner<GContextVhlrViewportObj>(new GContextVhlrViewportPoint);
    case VOT_RASTER_OPERATION:
      return Owner<GContextVhlrViewportObj>(new GContextVhlrViewportRasterOperation);
    case VOT_ENT_ID:
      return Owner<GContextVhlrViewportObj>(new GContextVhlrViewportEntId);
    case VOT_FACE_ID:
      return Owner<GContextVhlrViewportObj>(new GContextVhlrViewportFaceId);
    default:
      return nullptr;
  }
}

// On the host

void GContextVhlrViewportColor::draw(GContextVhlr& context) const {
  // The mask applies to drawing alone; the file and the export keep all bits.
  context.getHostContext()->drawColorNode(GColorRenderNode(m_color & COLOR_MASK));
}

void GContextVhlrViewportLineWidth::draw(GContextVhlr& context) const {
  context.getHostContext()->drawLineWidthNode(context.createLineWidthNode(m_lineWidth));
}

void GContextVhlrViewportLinePattern::draw(GContextVhlr& context) const {
  GLinePatternRenderNode node;
  node.id = m_code;
  // The solid pattern, -1, goes to the host without dashes.
  if (m_code != -1) node.dashes = m_dashes;
  context.getHostContext()->drawLinePatternNode(node);
}

void GContextVhlrViewportRasterOperation::draw(GContextVhlr& context) const {
  GCommAttrRenderNode node = context.getHostContext()->getCommAttrNode();
  // Puts the low four bits of the code into bits 16 to 19 and keeps the rest: 0x12345678 with code
  // 0xD becomes 0x123D5678.
  node.data[2] = (node.data[2] & ~0xF0000u) | (m_code & 0xF) << 16;
  context.getHostContext()->drawCommAttrNode(node);
}

void GContextVhlrViewportLine::draw(GContextVhlr& context) const {
  XYZ from, to;
  context.pageToLocal(m_p0, from);
  context.pageToLocal(m_p1, to);
  context.getHostContext()->output()->drawLine(from, to, m_params);
}

void GContextVhlrViewportPolyline::draw(GContextVhlr& context) const {
  // The array is borrowed from the context and left empty for whoever takes it next, so nothing
  // else may use it meanwhile.
  Arr<double[3]>& points = context.getXYZs2();
  context.pageToLocal(m_points, &points);
  context.getHostContext()->output()->drawPolyline(points, m_params, GOutput::g_params, /*filled=*/false);
  points.clear();
}

void GContextVhlrViewportRegion::draw(GContextVhlr& context) const {
  Arr<double[3]>& points = context.getXYZs2();
  context.pageToLocal(m_points, &points);
  // m_uvs play no part in drawing.
  context.getHostContext()->output()->drawRegion(m_counts, points);
  points.clear();
}

void GContextVhlrViewportPoint::draw(GContextVhlr& context) const {
  XYZ point;
  context.pageToLocal(m_pnt, point);
  context.getHostContext()->output()->drawPoint(point);
}

// For an export

using ListContext = GContextVhlrViewportObjListContext;
using ObjList = GContextVhlrViewportObjList;

// A later colour replaces this one; things entered before it keep their own copy of the state.
void GContextVhlrViewportColor::index(ListContext& state, ObjList&) const { state.m_color = m_color; }
void GContextVhlrViewportLineWidth::index(ListContext& state, ObjList&) const { state.m_lineWidth = m_lineWidth; }
void GContextVhlrViewportLinePattern::index(ListContext& state, ObjList&) const {
  state.m_patternCode = m_code;
  state.m_dashes = m_dashes;
}
void GContextVhlrViewportRasterOperation::index(ListContext& state, ObjList&) const {
  state.m_rasterOperation = m_code;
}
void GContextVhlrViewportEntId::index(ListContext& state, ObjList&) const { state.m_entId = m_entId; }
void GContextVhlrViewportFaceId::index(ListContext& state, ObjList&) const { state.m_faceId = m_faceId; }

// The list keeps this pointer, so the entry is valid only as long as the record.
void GContextVhlrViewportLine::index(ListContext& state, ObjList& list) const {
  list.addExportObj(state, this, /*isRegion=*/false);
}
void GContextVhlrViewportPolyline::index(ListContext& state, ObjList& list) const {
  list.addExportObj(state, this, /*isRegion=*/false);
}
void GContextVhlrViewportPoint::index(ListContext& state, ObjList& list) const {
  list.addExportObj(state, this, /*isRegion=*/false);
}
// The only record that is entered under its face as well.
void GContextVhlrViewportRegion::index(ListContext& state, ObjList& list) const {
  list.addExportObj(state, this, /*isRegion=*/true);
}
