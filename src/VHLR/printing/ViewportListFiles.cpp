// The files to which display lists go between the passes over a view.
#include "VHLR/printing/GContextVhlr.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/system/AFile.h"
#include "basalt/system/FileNames.h"

static char const A_SOURCE[] = "VHLR\\GContextVhlr";

static bool writeList(GContextVhlrViewportObjList const& list, AString const& path) {
  AFile file;
  if (file.open(path, AFile::CREATE)) return A_FAIL(false, 8, "Unable to create preview file.");
  bool const isWritten = list.write(file);
  if (file.close() || !isWritten) return A_FAIL(false, 8, "Unable to save preview file.");
  return true;
}

void GContextVhlr::saveList(ViewportListMap& lists, ElementId viewport) {
  for (auto& [key, entry] : lists) {
    if (key.m_viewportId != viewport) continue;
    GContextVhlrViewportObjList& list = *entry.m_list;
    if (list.m_isLoaded && list.m_isDirty && !writeList(list, entry.m_path)) continue;
    list.clear();
    list.m_isLoaded = list.m_isDirty = false;
  }
}

void GContextVhlr::saveLists(ElementId viewport) {
  saveList(m_lineLists, viewport);
  saveList(m_polygonLists, viewport);
}

void GContextVhlr::deleteList(ViewportListMap& lists) {
  for (auto const& [key, entry] : lists)
    if (!entry.m_path.isEmpty()) FileUtil::deleteFile(entry.m_path);
}

void GContextVhlr::deleteLists() {
  deleteList(m_lineLists);
  deleteList(m_polygonLists);
}
