// The display list of one pass over a viewport, and the file that it goes to between the passes.
#pragma once

#include <tuple>

#include "VHLR/printing/ViewportObjs.h"
#include "basalt/Text.h"

class AFile;

// A drawn thing with the attributes that were in force. The list owns the record.
class GContextVhlrViewportExportObj : public GContextVhlrViewportObjListContext {
 public:
  GContextVhlrViewportObj const* m_obj;

  GContextVhlrViewportExportObj(GContextVhlrViewportObjListContext const& state, GContextVhlrViewportObj const* obj)
      : GContextVhlrViewportObjListContext(state), m_obj(obj) {}
};

// Its own state holds the attributes that were appended last: only changes are recorded.
class GContextVhlrViewportObjList : public GContextVhlrViewportObjListContext {
 public:
  // Points on the page. Fewer than two: nothing.
  void addLine(GLineAttrVhlr const* attr, uint32_t color, Arr<double[3]> const& points, double const params[2]);
  void addRegion(GPolymeshAttrVhlr const* attr, uint32_t color, Arr<int> const& counts, Arr<double[3]> const& points,
                 Arr<double[2]> const& uvs);

  void clear();
  bool write(AFile& file) const;
  // False when the file isn't one of ours or is damaged; the list is empty then.
  bool read(AFile& file);
  // Draws everything on the context's host.
  void replay(GContextVhlr& context) const;

  // Only lists that were read from their file can be asked for their things.
  void buildExportMaps();
  void addExportObj(GContextVhlrViewportObjListContext const& state, GContextVhlrViewportObj const* obj, bool isRegion);
  OwnerArr<GContextVhlrViewportExportObj> const& findByEntId(int entId) const;
  OwnerArr<GContextVhlrViewportExportObj> const& findByFaceId(int64_t faceId) const;

  bool m_loaded = true;  // the records are in memory
  bool m_dirty = true;   // and not yet in the file

 private:
  bool readObjs(AFile& file);

  OwnerArr<GContextVhlrViewportObj> m_objs;
  crs::Map<int, OwnerArr<GContextVhlrViewportExportObj>> m_entIdMap;
  crs::Map<int64_t, OwnerArr<GContextVhlrViewportExportObj>> m_faceIdMap;
};

struct ViewportListKey {
  ElementId m_viewportId;
  int m_viewportNumber = 0;
  int m_siftLayer = 0;

  bool operator<(ViewportListKey const& o) const {
    return std::tie(m_viewportId.m_id, m_viewportNumber, m_siftLayer) <
           std::tie(o.m_viewportId.m_id, o.m_viewportNumber, o.m_siftLayer);
  }
};
struct ViewportListFile {
  Owner<GContextVhlrViewportObjList> m_list;
  AString m_path;
};
using ViewportListMap = crs::Map<ViewportListKey, ViewportListFile>;
