// The files to which display lists go between the passes over a view.
#include "VHLR/printing/GContextVhlr.h"
#include "basalt/system/FileNames.h"

void GContextVhlr::deleteList(ViewportListMap& lists) {
  for (auto const& [key, entry] : lists)
    if (!entry.m_path.isEmpty()) FileUtil::deleteFile(entry.m_path);
}

void GContextVhlr::deleteLists() {
  deleteList(m_lineLists);
  deleteList(m_polygonLists);
}
