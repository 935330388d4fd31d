// Whether edges of two faces cross the outline of an insert, such as a window in both sides of a wall.
#pragma once

#include "geomops/sewing/JoinedFacesOverlapCutOut.h"
#include "pictor/curves/Tolerances.h"

class CurveLoop;
class Geometry;

class LoopOverlapsInserts {
 public:
  // The outline is projected onto both faces along the direction. The geometry lends its tolerances and stays as it is.
  LoopOverlapsInserts(CurveLoop const* loop, double const dir[3], Face const* face0, Face const* face1,
                      Geometry const* geom);
  LoopOverlapsInserts(LoopOverlapsInserts&&) noexcept;
  LoopOverlapsInserts& operator=(LoopOverlapsInserts&&) noexcept;
  ~LoopOverlapsInserts();

  // Edges of other faces are ignored, and so is a face onto which the outline could not be projected.
  bool overlaps(Arr<Edge const*> const& edges) const;

 private:
  CurveLoop const* m_loop;
  XYZ m_dir;
  Face const* m_faces[2];
  Err m_errs[2] = {ERR_SUCCESS, ERR_SUCCESS};
  Owner<JoinedFacesOverlapCutOut> m_cutOuts[2];
  Arr<Face const*> m_facesWithOutline[2];  // one each
  Owner<Geometry> m_geom;                  // holds them
  TessEpsCntrl m_tols;
};
