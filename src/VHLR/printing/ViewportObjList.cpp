/*
 * Turns lines and regions into a flat run of records in which attributes appear only where they
 * change, so order carries meaning: a drawn thing takes the attributes recorded before it. The
 * file, the replay and the export maps all follow that order. While the records are out of memory
 * the list's inherited state stays and still matches the end of the file, so appending can go on
 * after a reload.
 */
#include "VHLR/printing/ViewportObjList.h"

#include <cstring>

#include "VHLR/printing/GContextVhlr.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/system/AFile.h"

static char const A_SOURCE[] = "VHLR\\GContextVhlr";

// What is drawn

template <class Record, class T>
static void recordChange(OwnerArr<GContextVhlrViewportObj>& objs, T& current, T value, T Record::*field) {
  // Two red lines in a row give one colour record; a third in blue adds another.
  if (current == value) return;
  current = value;
  Owner<Record> record(new Record);
  (*record).*field = value;
  objs.append(std::move(record));
}

// Parameters below this are those of a start.
static constexpr double PARAM_EPS = 1e-9;

void GContextVhlrViewportObjList::addLine(GLineAttrVhlr const* attr, uint32_t color, Arr<double[3]> const& points,
                                          double const params[2]) {
  if (points.size() < 2) return;
  recordChange(m_objs, m_entId, attr->m_entityNumber, &GContextVhlrViewportEntId::m_entId);
  recordChange(m_objs, m_color, color, &GContextVhlrViewportColor::m_color);
  recordChange(m_objs, m_lineWidth, attr->m_width, &GContextVhlrViewportLineWidth::m_lineWidth);
  int const patternCode = attr->m_pattern ? attr->m_pattern->m_code : -1;
  // Only the codes are compared, so a code has to mean the same dashes throughout a list.
  if (patternCode != m_patternCode) {
    m_patternCode = patternCode;
    m_dashes = attr->m_pattern ? attr->m_pattern->m_dashes : Arr<double>();
    Owner<GContextVhlrViewportLinePattern> pattern(new GContextVhlrViewportLinePattern);
    pattern->m_code = m_patternCode;
    pattern->m_dashes = m_dashes;
    m_objs.append(std::move(pattern));
  }

  // Values below 1e-9 become exactly 0, negative ones too: {3e-10, 0.4} is kept as {0, 0.4}.
  auto const takeParams = [&](double(&to)[2]) {
    for (int end : {0, 1}) to[end] = params[end] < PARAM_EPS ? 0 : params[end];
  };
  // This type needs two points to get here as well, but only the first is kept, and the parameters
  // are dropped.
  if (attr->getLineType() == VhlrLinePoint) {
    Owner<GContextVhlrViewportPoint> point(new GContextVhlrViewportPoint);
    point->m_pnt = XYZ(points[0]);
    m_objs.append(std::move(point));
  } else if (points.size() == 2) {
    Owner<GContextVhlrViewportLine> line(new GContextVhlrViewportLine);
    line->m_p0 = XYZ(points[0]);
    line->m_p1 = XYZ(points[1]);
    takeParams(line->m_params);
    m_objs.append(std::move(line));
  } else {
    Owner<GContextVhlrViewportPolyline> polyline(new GContextVhlrViewportPolyline);
    polyline->m_points = points;
    takeParams(polyline->m_params);
    m_objs.append(std::move(polyline));
  }
  m_dirty = true;
}

// The counts must not ask for more points than there are, and uvs must be empty or one a point:
// load() refuses any other record, and with it the whole file.
void GContextVhlrViewportObjList::addRegion(GPolymeshAttrVhlr const* attr, uint32_t color, Arr<int> const& counts,
                                            Arr<double[3]> const& points, Arr<double[2]> const& uvs) {
  if (counts.empty()) return;
  recordChange(m_objs, m_entId, attr->m_entityNumber, &GContextVhlrViewportEntId::m_entId);
  recordChange(m_objs, m_faceId, attr->m_faceId, &GContextVhlrViewportFaceId::m_faceId);
  recordChange(m_objs, m_color, color, &GContextVhlrViewportColor::m_color);
  Owner<GContextVhlrViewportRegion> region(new GContextVhlrViewportRegion);
  region->m_counts = counts;
  region->m_points = points;
  region->m_uvs = uvs;
  m_objs.append(std::move(region));
  m_dirty = true;
}

// The maps go first because their entries point to the records.
void GContextVhlrViewportObjList::clear() {
  m_entIdMap.clear();
  m_faceIdMap.clear();
  m_objs.clear();
}

void GContextVhlrViewportObjList::replay(GContextVhlr& context) const {
  // A list that begins with a line in colour 0 and width 1 has no record of either, since they
  // equal its starting state. So the host must be given the defaults first.
  GContextVhlrViewportColor().draw(context);
  GContextVhlrViewportLineWidth().draw(context);
  GContextVhlrViewportLinePattern().draw(context);
  for (int i = 0; i < m_objs.size(); ++i) m_objs[i]->draw(context);
}

// The file: a head of four words, then the records, each with its size and type before it.

static constexpr int MAGIC = 1904;

namespace {

struct FileHead {
  int m_magic = MAGIC;
  int m_zero = 0;
  int m_count = 0;
  int m_largest = 0;  // payload, in bytes
};
struct RecordHead {
  int m_size;
  int m_type;
};

template <class T>
bool readWhole(AFile& file, T& to) {
  return file.read(&to, sizeof(T)) == sizeof(T);
}

}

bool GContextVhlrViewportObjList::write(AFile& file) const {
  FileHead head;
  head.m_count = m_objs.size();
  // A list of one colour (4 bytes) and one face id (8 bytes) has 8 as its largest payload. Its
  // file takes 16 + 12 + 16 = 44 bytes.
  for (int i = 0; i < m_objs.size(); ++i) head.m_largest = std::max(head.m_largest, m_objs[i]->getSize());
  if (file.write(&head, sizeof(head))) return false;

  Arr<char> buffer(head.m_largest + int(sizeof(RecordHead)));
  for (int i = 0; i < m_objs.size(); ++i) {
    RecordHead const record{m_objs[i]->getSize(), m_objs[i]->getType()};
    std::memcpy(buffer.data(), &record, sizeof(record));
    m_objs[i]->save(buffer.data() + sizeof(record));
    if (file.write(buffer.data(), record.m_size + sizeof(record))) return false;
  }
  return true;
}

bool GContextVhlrViewportObjList::read(AFile& file) {
  // Records are appended, so the list must be empty before.
  if (readObjs(file)) return true;
  clear();
  return false;
}

bool GContextVhlrViewportObjList::readObjs(AFile& file) {
  FileHead head;
  if (!readWhole(file, head) || head.m_magic != MAGIC || head.m_zero != 0) return false;
  // A damaged head can't ask for a buffer larger than the file.
  if (head.m_count < 0 || head.m_largest < 0 || head.m_largest > file.getLength()) return false;

  Arr<char> payload(head.m_largest);
  for (int i = 0; i < head.m_count; ++i) {
    RecordHead record;
    // The buffer holds m_largest bytes, so a larger record would overrun it.
    if (!readWhole(file, record) || record.m_size < 0 || record.m_size > head.m_largest) return false;
    if (file.read(payload.data(), record.m_size) != size_t(record.m_size)) return false;
    Owner<GContextVhlrViewportObj> obj = GContextVhlrViewportObj::create(record.m_type);
    if (!obj || !obj->load(payload.data(), record.m_size)) return false;
    m_objs.append(std::move(obj));
  }
  return true;
}

// What belongs to an entity or a face

void GContextVhlrViewportObjList::buildExportMaps() {
  // The walk starts from a fresh state. Entity 7, a line, entity 9, a line: the first line goes
  // under 7, the second under 9. The maps must be empty before, or things are entered twice.
  GContextVhlrViewportObjListContext state;
  for (int i = 0; i < m_objs.size(); ++i) m_objs[i]->index(state, *this);
}

void GContextVhlrViewportObjList::addExportObj(GContextVhlrViewportObjListContext const& state,
                                               GContextVhlrViewportObj const* obj, bool isRegion) {
  // The starting value of -1 is refused too. A region goes under its entity and its face, and a
  // bad id for one doesn't keep it out of the other map.
  if (state.m_entId < 1) {
    A_WARN(8, "Invalid entId on export.");
  } else {
    m_entIdMap[state.m_entId].append(new GContextVhlrViewportExportObj(state, obj));
  }
  if (!isRegion) return;
  if (state.m_faceId < 1) {
    A_WARN(8, "Invalid faceId on export.");
  } else {
    m_faceIdMap[state.m_faceId].append(new GContextVhlrViewportExportObj(state, obj));
  }
}

// The finders return references, so the empty answer needs an object that outlives the call.
static OwnerArr<GContextVhlrViewportExportObj> const NO_OBJS;

OwnerArr<GContextVhlrViewportExportObj> const& GContextVhlrViewportObjList::findByEntId(int entId) const {
  auto const found = m_entIdMap.find(entId);
  return found == m_entIdMap.end() ? NO_OBJS : found->second;
}

OwnerArr<GContextVhlrViewportExportObj> const& GContextVhlrViewportObjList::findByFaceId(int64_t faceId) const {
  auto const found = m_faceIdMap.find(faceId);
  if (found != m_faceIdMap.end()) return found->second;
  return A_FAIL(NO_OBJS, 5, "Face id not found in export object id map");
}
