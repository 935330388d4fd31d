// The tags of the faces and edges in which two geometries differ.
#pragma once

#include "basalt/Containers.h"

struct ChangedGeomIdInfo {
  crs::Set<int> m_facesOnlyInFirst, m_facesOnlyInSecond;
  crs::Set<int> m_changedFaces;
  crs::Set<int> m_edgesOnlyInFirst, m_edgesOnlyInSecond;
  crs::Set<int> m_changedEdges;

  void clear() { *this = ChangedGeomIdInfo(); }
};
