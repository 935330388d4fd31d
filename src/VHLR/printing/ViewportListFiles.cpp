// The files to which display lists go between the passes over a view.
#include "VHLR/printing/GContextVhlr.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/system/AFile.h"
#include "basalt/system/FileNames.h"

static char const A_SOURCE[] = "VHLR\\GContextVhlr";

static bool writeList(GContextVhlrViewportObjList const& list, AString const& path) {
  AFile file;
  // open() and close() return true when they fail.
  if (file.open(path, AFile::CREATE)) return A_FAIL(false, 8, "Unable to create preview file.");
  bool const isWritten = list.write(file);
  // close() comes first in the condition so that the file is closed even after a failed write.
  if (file.close() || !isWritten) return A_FAIL(false, 8, "Unable to save preview file.");
  return true;
}

static bool readList(GContextVhlrViewportObjList& list, AString const& path) {
  AFile file;
  if (file.open(path, AFile::READ)) return A_FAIL(false, 8, "Unable to open preview file.");
  if (!list.read(file)) return A_FAIL(false, 8, "Unable to load preview file.");
  // Set only after a full read, so that after a failure the next request tries the file again.
  list.m_loaded = true;
  list.m_dirty = false;
  list.buildExportMaps();
  return true;
}

static ViewportListFile createList() {
  ViewportListFile created;
  created.m_list.reset(new GContextVhlrViewportObjList);
  created.m_path = FileUtil::GenerateNameForNewTempFile(AutoName::tempDirectory(), "tavroprintpreview");
  // The name is taken from now on. Whether it can be written is asked when the list is saved.
  (void)AFile().open(created.m_path, AFile::CREATE);
  return created;
}

GContextVhlrViewportObjList* GContextVhlr::getObjList(ViewportListMap& lists, ElementId viewport, SiftLayer layer,
                                                      bool create) {
  // One viewport id can have several lists: one for each viewport number and layer.
  ViewportListKey const key{viewport, getViewportInfo()->viewportNumber, int(layer)};
  auto found = lists.find(key);
  if (found == lists.end()) {
    if (!create) return nullptr;
    // A new list counts as loaded, so its empty file isn't read.
    found = lists.emplace(key, createList()).first;
  }
  auto const& [list, path] = found->second;
  // A list that was saved and emptied comes back from its file here. The map keeps ownership; null
  // means that the file couldn't be read.
  return list->m_loaded || readList(*list, path) ? list.get() : nullptr;
}

GContextVhlrViewportObjList* GContextVhlr::getObjList(ElementId viewport, SiftLayer layer, bool lines, bool create) {
  return getObjList(lines ? m_lineLists : m_polygonLists, viewport, layer, create);
}

void GContextVhlr::saveList(ViewportListMap& lists, ElementId viewport) {
  for (auto& [key, entry] : lists) {
    if (key.m_viewportId != viewport) continue;
    GContextVhlrViewportObjList& list = *entry.m_list;
    // When writing fails, the list stays in memory and dirty, so nothing is lost and the next save
    // tries again. An unchanged list is dropped without being written.
    if (list.m_loaded && list.m_dirty && !writeList(list, entry.m_path)) continue;
    list.clear();
    list.m_loaded = list.m_dirty = false;
  }
}

void GContextVhlr::saveLists(ElementId viewport) {
  saveList(m_lineLists, viewport);
  saveList(m_polygonLists, viewport);
}

// Only the files go; the entries stay in the map.
void GContextVhlr::deleteList(ViewportListMap& lists) {
  for (auto const& [key, entry] : lists)
    if (!entry.m_path.isEmpty()) FileUtil::deleteFile(entry.m_path);
}

void GContextVhlr::deleteLists() {
  deleteList(m_lineLists);
  deleteList(m_polygonLists);
}
