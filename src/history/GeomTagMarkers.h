// What the host notes about tags.
#pragma once

#include "basalt/Objects.h"
#include "basalt/system/ElementId.h"

enum FaceType : int;  // the host's; -1 none

struct GeomFaceTypeMarker {
  A_RUNTIME_PLAIN(GeomFaceTypeMarker)

  int m_geomTag = -1;
  FaceType m_faceType = FaceType(-1);
};

struct GeomMaterialMarker {
  A_RUNTIME_PLAIN(GeomMaterialMarker)

  int m_geomTag = -1;
  ElementId m_materialId;
};
