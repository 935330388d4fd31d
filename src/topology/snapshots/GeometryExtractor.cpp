/*
 * Gathers the Geometry bodies of a GRep into the caller's list, either from the whole tree or just
 * from the representation's own geometry. The const overload does the search; the other one calls
 * it and casts what was found. The list holds pointers to the bodies found, not copies.
 */
#include "topology/snapshots/GeometryExtractor.h"

#include "basalt/diagnostics/Reports.h"
#include "geomops/shells/GeometryServices.h"
#include "gnodeutil/ParseForGeometry.h"
#include "pictor/nodes/GFilterTestData.h"
#include "pictor/nodes/GRep.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "GeometryExtractor";

static Err collectFromTree(GRep const& grep, Arr<Geometry const*>& geoms) {
  GFilterTestData const view(ViewTypeSpatial, /*detailLevel=*/1, /*viewDir=*/nullptr, /*cutOrigin=*/nullptr,
                             /*overrides=*/nullptr, /*styles=*/nullptr);
  Arr<GBRep const*> breps;
  Arr<Trf> trfs;
  parseForGeometry(&grep, &breps, &view, &trfs, /*depths=*/nullptr);
  // The loop pairs trfs[i] with breps[i], so both lists must have the same length.
  if (trfs.size() != breps.size()) return A_FAIL(ERR_FAILURE, 5, "Unexpected output from parseForGeometry().");
  for (int i = 0; i < breps.size(); ++i) {
    auto const* const geom = dynamic_cast<Geometry const*>(breps[i]);
    if (!geom) continue;
    geoms.append(geom);
    // An empty body has nothing for a transform to move. A body that fails here is already in the
    // list.
    if (!geomIsEmpty(geom) && !trfs[i].isIdentity()) {
      return A_FAIL(ERR_FAILURE, 5,
                    "Non-trivial transform in GeometryExtractor::extractAllGeometries; this function only handles "
                    "geometries with a trivial (identity) transform.");
    }
  }
  return ERR_SUCCESS;
}

Err GeometryExtractor::extractAllGeometries(GRep const& grep, Arr<Geometry const*>* geoms) const {
  // Emptied before the checks, so a rejected call leaves no old entries behind.
  if (geoms) geoms->clear();
  if (!m_constructedOk || !geoms) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for GeometryExtractor::extractAllGeometries.");
  }
  if (m_walkTree) return collectFromTree(grep, *geoms);
  if (auto const* const geom = dynamic_cast<Geometry const*>(grep.getGeometry())) geoms->append(geom);
  return ERR_SUCCESS;
}

Err GeometryExtractor::extractAllGeometries(GRep& grep, Arr<Geometry*>* geoms) const {
  Arr<Geometry const*> found;
  // A null list is passed on as null, so the const overload reports it.
  Err const err = extractAllGeometries(std::as_const(grep), geoms ? &found : nullptr);
  if (!geoms) return err;
  geoms->clear();
  for (Geometry const* geom : found) geoms->append(const_cast<Geometry*>(geom));
  return err;
}
