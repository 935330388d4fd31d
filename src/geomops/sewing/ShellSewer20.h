// The work behind SewShell20.h. It differs from the first sewer in how the border is projected and put together, and in what
// it puts up with: nothing is recorded of side edges that turn round or have no length, and no side face is repaired unless
// it has collapsed.
#pragma once

#include "basalt/geometry/UV.h"
#include "geomops/sewing/SewShell20.h"
#include "geomops/sewing/ShellSewer.h"

namespace SewShell20 {

using ::BSeg;

class ShellSewer : ::ShellSewer {
 public:
  ShellSewer(Geometry* geom, Arr<Face const*> const* targetFaces, crs::Set<Face*> const* facesToReplace,
             SewShellDirFlag_2_0 dirFlag);

  Err Sew();  // once

 private:
  Err CreateBoundary(Arr<BSeg*>& boundaries);
  Err PerformSewing(Arr<BSeg*>& boundaries);

  // Pieces are ordered along the border edge instead of the projected one.
  Err createBSegsForBoundaryEdge(Edge* edge, Face* sideFace, BSeg*& out) override;
  Err getStartAndEndOnTargetSurf(Edge* edge, Face* sideFace, Face* targetFace, ProjectedEdgeEnds* ends) override;
  Err getProjectedEdgeStartDir(Edge const* edge, Face const* sideFace, Face const* targetFace,
                               ProjectedEdgeEnds const& ends, UV (&dirs)[2], bool* found) const override;
  bool addBSegsToRing(Face* targetFace, BSeg*& newRing, BSeg*& ring) const override;
  void closeOrRecordGaps(Arr<BSeg*> const& pieces);

  Err splitTracedEdges(Arr<BSeg*>& boundaries) override;
  Err createTopFaces(Arr<BSeg*>& boundaries) override;
  Err extendSideEdge(BSeg const& bseg, Edge* sideEdge) override;
  Err checkAndFixSideFaces(Arr<BSeg*>& boundaries) override;
  Err checkAndFixSideLoop(EdgeLoop* loop, crs::Set<Face*>& degenerateFaces, bool* isRepaired);

  bool m_boundaryHasGap = false;
  bool m_gapClosed = false;
};

}
