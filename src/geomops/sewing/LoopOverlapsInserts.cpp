#include "geomops/sewing/LoopOverlapsInserts.h"

#include "basalt/diagnostics/Reports.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "LoopOverlapsInserts";

LoopOverlapsInserts::LoopOverlapsInserts(CurveLoop const* loop, double const dir[3], Face const* face0,
                                         Face const* face1, Geometry const* geom)
    : m_loop(loop), m_faces{face0, face1} {
  A_REQUIRE(loop && dir && face0 && face1 && geom);
  m_dir = XYZ(dir);
  m_geom.reset(new Geometry(*geom));
  m_tols = m_geom->getTessEpsCntrl();
  for (int i : {0, 1}) {
    Face* const face = m_faces[i]->copy(/*hist=*/nullptr, m_geom.get(), /*copyEnvelope=*/true, /*geomTakesFace=*/true);
    A_REQUIRE(face);
    face->updateEnvelope(/*updateLoops=*/false);
    m_facesWithOutline[i].append(face);
    m_errs[i] = face->projectCurveLoopOnto(m_loop, m_dir, m_geom.get(), /*newLoop=*/nullptr, /*copyTags=*/false,
                                           /*reversed=*/false);
    if (!m_errs[i]) m_cutOuts[i].reset(new JoinedFacesOverlapCutOut(m_facesWithOutline[i], m_faces[i], &m_errs[i]));
  }
}

LoopOverlapsInserts::LoopOverlapsInserts(LoopOverlapsInserts&&) noexcept = default;
LoopOverlapsInserts& LoopOverlapsInserts::operator=(LoopOverlapsInserts&&) noexcept = default;
LoopOverlapsInserts::~LoopOverlapsInserts() = default;

bool LoopOverlapsInserts::overlaps(Arr<Edge const*> const& edges) const {
  for (int i : {0, 1})
    if (!m_errs[i] && m_cutOuts[i]->overlaps(edges, /*ignoreEnds=*/false)) return true;
  return false;
}
