// Silhouettes that the host styles edge by edge.
#pragma once

#include "pictor/draw/SilhouetteViewInfo.h"

class RetouchTable;
class RetouchTableRec;

class LocalSilhouetteManager {
 public:
  ElementId m_styleId;  // -1: none, and nothing else is asked

  explicit LocalSilhouetteManager(bool = false) {}
  virtual ~LocalSilhouetteManager() = default;

  enum Answer : int { NO_SILHOUETTE = 1, WHOLE_EDGE = 2, BY_SEGMENTS = 3 };
  // By segments: those of *rec. Here a silhouette is an edge of which one face is turned to the viewer and the other away.
  virtual int isLocalSilhouetteEdge(GEdge const* edge, SilhouetteViewInfo const& view, RetouchTableRec const** rec,
                                    RetouchTable const* table, RetouchTableRec const* elementRec) const;
  virtual bool noLocalSilhouettesOnGRep(StyleSettings const* styles, GRep const* rep) const;
};
