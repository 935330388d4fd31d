// Seeds from level sections of faces and solids.
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/projection/CurveProjection.h"
#include "faceops/queries/FaceComponents.h"
#include "geomops/planeCut/CutFaceWithPlane.h"
#include "geomops/planeCut/CutWithPlaneOptions.h"
#include "regions/seeds/RegionSeed.h"
#include "surfaces/analytic/Plane.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "RegionSeed";

namespace {

// The level plane in the coordinates of what is cut, and the way of the curves from there.
struct Section {
  Plane plane;
  Trf const* trf;  // null: none needed

  // The cut is made where the faces or solids lie: the plane goes back by the inverse, and the
  // curves come forward by the transform. With a lift of 10 and z = 12 the plane is at 2, and a
  // curve cut there ends up at 12.
  Err init(Trf const* transform, double z) {
    plane.setArbitraryPlane(vecGetBasis(2), XYZ(0, 0, z));
    // Only the pointer is kept, so the transform must outlive the Section. An identity counts as
    // none.
    trf = transform && !transform->isIdentity() ? transform : nullptr;
    if (!trf) return ERR_SUCCESS;
    Trf inverse;
    if (Err const err = trf->getInverse(&inverse)) return err;
    return plane.transform(inverse);
  }

  Err transformCurve(GCurve& curve) const { return trf ? curve.transform(*trf) : ERR_SUCCESS; }
};

}

// The result can be null: makeSeedsFromFaces then passes over the edge, while makeRegionLoop
// fails.
static Owner<GCurve> makeCurve(Edge const& edge, Face const& cutFace) {
  return edge.convertToCrv(&cutFace, /*simpleCurvesOnly=*/false, /*tightFitTol=*/true, /*orientAlongEdge=*/false,
                           /*noLineOrArcFit=*/false);
}

Err RegionSeed::makeSeedsFromFaces(Arr<Face const*>& faces, Trf const* trf, double z, double offset, double width,
                                   RegionSeed& seed) {
  // Done before anything can fail, so an early return leaves no old regions but the new offset and
  // width.
  seed.clearRegions();
  seed.m_offset = offset;
  seed.m_width = width;
  if (faces.empty()) return ERR_SUCCESS;
  Section section;
  if (Err const err = section.init(trf, z)) return err;
  Face* cutFace = nullptr;
  Owner<Geometry> const cut(faceXPlaneToCutFace(faces, section.plane, &cutFace, /*geom=*/nullptr));
  // A plane that meets none of the faces is no error; the seed just stays without regions.
  if (!cut || !cutFace) return ERR_SUCCESS;

  for (EdgeLoop const* edges = cutFace->getFirstLoop(); edges; edges = edges->nextLoop()) {
    Owner<CurveLoop> loop(new CurveLoop(edges->isOpen()));
    for (ConstEdgeLoopIter it(edges); !it.isDone(); it.increment()) {
      Owner<GCurve> curve = makeCurve(*it.data(), *cutFace);
      if (!curve) continue;
      // Loops taken before an error stay in the seed.
      if (Err const err = section.transformCurve(*curve)) return err;
      curve->setTag(it.data()->getOtherFaceTag(cutFace));
      loop->appendOwned(std::move(curve));
    }
    // Each loop becomes a region of its own, with no distinction between outlines and holes. One
    // without curves opens no region, because acquireLoop turns back before openRegion.
    seed.acquireLoop(loop, /*opensRegion=*/true, /*validate=*/true);
  }
  return ERR_SUCCESS;
}

// An outline clockwise seen from above, a hole counter-clockwise.
static Err makeRegionLoop(EdgeLoop const& edges, Face const& cutFace, Section const& section, TessEpsCntrl const& tols,
                          bool isHole, Owner<CurveLoop>* out) {
  Owner<CurveLoop> loop(new CurveLoop(/*open=*/false));
  for (ConstEdgeLoopIter it(&edges); !it.isDone(); it.increment()) {
    Owner<GCurve> curve = makeCurve(*it.data(), cutFace);
    if (!curve) return ERR_FAILURE;
    // Lines and arcs are kept as they are, and other curves are replaced by their projection on
    // the plane. This has to precede the transform, since section.plane is in the coordinates of
    // the solid.
    if (curve->curveType() != GCT_LINE && curve->curveType() != GCT_ARC) {
      curve = projectCurveOnToPlane(curve.get(), section.plane, /*arcsOnly=*/false);
      if (!curve) return A_FAIL(ERR_FAILURE, 8, "Failed to make planar cut curve.");
    }
    if (section.transformCurve(*curve)) return ERR_FAILURE;
    curve->setTag(it.data()->getOtherFaceTag(&cutFace));
    loop->appendOwned(std::move(curve));
  }
  // The loop was created as closed; this sets the status by its curves, for isOpen below to tell.
  loop->updateOpenStatus(tols);
  // Judged after the transform, so that a mirroring one doesn't spoil the sense. A
  // counter-clockwise outline is flipped (true != false), a counter-clockwise hole is left alone
  // (true and true).
  if (loop->isCCW(vecGetBasis(2), TessEpsCntrl()) != isHole) loop->flip();
  if (!loop->isValid(/*tols=*/nullptr, ValidateAlways)) return A_FAIL(ERR_FAILURE, 8, "Made an invalid CurveLoop.");
  if (loop->isOpen()) return A_FAIL(ERR_FAILURE, 8, "Open loop after crossecting a solid?");
  *out = std::move(loop);
  return ERR_SUCCESS;
}

static Err addSolid(Geometry const& solid, Section const& section, RegionSeed& seed) {
  CutWithPlaneOptions options;
  options.setNoGeomGenerator(true)
      .setFixCutFaceDegeneracies(true)
      .setUseVertexTol(true)
      .setHandleFaceRegionFailure(false)
      .setFixDefectForOutputIsFullyInside(false);
  Face* cutFace = nullptr;
  Owner<Geometry> const cut(solid.cutWithPlane(section.plane, options, /*fullyInside=*/nullptr, &cutFace));
  // A solid that the plane misses adds nothing and isn't a failure.
  if (!cut || !cutFace || !cutFace->isActive()) return ERR_SUCCESS;

  Err err = ERR_SUCCESS;
  FaceComponents const components(cutFace, &err);
  if (err) return err;
  for (int i = 0; i < components.numComponents(); ++i) {
    EdgeLoop const* outline;
    Arr<EdgeLoop const*> edgeLoops;
    if ((err = components.getLoopsForComponent(i, &outline, &edgeLoops))) return err;
    // Put in front, so that k = 0 means the outline and greater values mean holes.
    edgeLoops.insert(0, outline);
    OwnerArr<CurveLoop> loops;
    for (int k = 0; k < edgeLoops.size(); ++k) {
      EdgeLoop const* const edges = edgeLoops[k];
      // What is a hole goes by the place in edgeLoops, not in loops, so passing over one doesn't
      // change the sense of those after it.
      if (!edges || !edges->first() || edges->isOpen()) continue;
      Owner<CurveLoop> loop;
      if ((err = makeRegionLoop(*edges, *cutFace, section, solid.getTessEpsCntrl(), /*isHole=*/k > 0, &loop)))
        return err;
      loops.append(std::move(loop));
    }
    // Reached only when all loops of the component are made, so a failure leaves no part of a
    // region behind. With no loops at all nothing is opened.
    seed.acquireRegion(loops, /*validate=*/true);
  }
  return ERR_SUCCESS;
}

Err RegionSeed::makeSeedsFromSolid(Arr<Geometry const*> const& solids, Trf const* trf, double z, RegionSeed& seed) {
  seed.clearRegions();
  seed.m_offset = seed.m_width = 0;
  if (solids.empty()) return ERR_SUCCESS;
  Section section;
  // Done once, as all solids share the plane and the transform.
  if (Err const err = section.init(trf, z)) return err;
  for (Geometry const* solid : solids)
    if (solid)
      if (Err const err = addSolid(*solid, section, seed)) return err;
  return ERR_SUCCESS;
}
