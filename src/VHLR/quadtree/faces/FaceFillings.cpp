/*
 * Decides whether a face shows a filling in the view, and turns pattern fillings into lines and
 * back. buildFillBoundary makes a line for each curve of the pattern and notes its family in the
 * node's tag. rebuildFilling later takes the ends of the lines it is given, projects them into (u,
 * v) and writes them into a copy of the face. Such copies go into work geometries kept by the
 * instance, one for each source geometry.
 */
#include "VHLR/quadtree/faces/FaceFillings.h"

#include <algorithm>

#include "VHLR/quadtree/faces/FaceFaceVHLR.h"
#include "VHLR/quadtree/lines/SplitLines.h"
#include "VHLR/quadtree/objects/GInstanceVHLR.h"
#include "VHLR/quadtree/objects/MakeObjects.h"
#include "VHLR/quadtree/run/AuxDataVHLR.h"
#include "VHLR/shared/CurvePoints.h"
#include "VHLR/shared/ViewTrfs.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/draw/FillingLines.h"
#include "surfaces/analytic/CylSurf.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "VHLR\\VHLRwrap";

ElementId getFillingElementId(GFace const* face, AuxDataVHLR const& view, GInstanceVHLR const* instance) {
  GDrawProvider const* const provider = view.getDrawProvider();
  if (!provider || !instance) return ElementId();
  // The range test relies on the kinds of cut lying next to each other in the enumeration. Cut
  // faces ask the provider with 2, others with 1.
  bool const isCut = face->m_cutType >= GFace::CT_FrontCut && face->m_cutType <= GFace::CT_SideCut;
  GRepHolder const rep(instance->getInstanceRepresentation());
  return provider->getFillingElementId(view.getDBView(), rep, isCut ? 2 : 1);
}

bool hasVisibleFilling(Face const* face, AuxDataVHLR const& view, GInstanceVHLR const* instance, bool* excluded,
                       bool* solid) {
  // Both results are set before the first return, so they are defined on each path.
  if (excluded) *excluded = false;
  if (solid) *solid = false;
  if (!face) return false;
  ElementId const id = getFillingElementId(face, view, instance);
  // Excluded means that a filling is ruled out here; a face that simply has none gives false
  // without it.
  if (id == NO_FILLING_ELEMENT) {
    if (excluded) *excluded = true;
    return false;
  }
  RefPtr<GFillingHolder> const holder = face->getFillingHolder(view.getDBView(), id, view.getDrawProvider());
  GFilling const* const filling = holder ? holder->getFilling() : nullptr;
  if (!filling || (filling->getFlags() & GFilling::NotDrawn)) return false;
  // This comes before the tests below, so solid can be true although the answer is false.
  if (solid && (filling->getFlags() & GFilling::Solid)) *solid = true;
  // The view's own exclusion is asked only where no filling element was chosen.
  if (id == -1 && view.isFillingExcluded(face)) {
    if (excluded) *excluded = true;
    return false;
  }
  return face->isPlanar() || face->getSurface()->isKindOf(CylSurf::s_GetARunTimeClass()) || fillPatternsOnAllSurfaces();
}

Geometry* getWorkGeometry(GInstanceVHLR& instance, FaceVHLR const& face, Geometry* geom) {
  // A face made by the engine already lies in a work geometry, so it needs no other.
  if (face.hasFlag(FaceVHLR::ENGINE_MADE)) return geom;
  // The reference is to the slot in the map, so the assignment below is remembered, and later
  // faces of the same geometry share the result.
  Geometry*& workGeom = instance.m_workGeometryOf[geom];
  if (!workGeom) {
    workGeom = new Geometry(geom->getTessEpsCntrl());
    instance.m_workGeometries.append(workGeom);
  }
  return workGeom;
}

void collectHatchedFaces(OwnerArr<FaceVHLR> const& objects, Arr<Face*>& faces) {
  for (int i = objects.size() - 1; i >= 0; --i) {
    // Only regions cut out by silhouettes count. The type is tested before the cast, and the faces
    // come out in reverse order.
    if (!objects[i]->hasFlag(FaceVHLR::REGION)) continue;
    if (objects[i]->getTypeCode() == FaceVHLR::TYPE_FACE)
      faces.append(static_cast<FaceFaceVHLR const*>(objects[i])->m_face);
    else
      A_WARN(8, "Strange hatched face in the SymbolVHLRContent.");
  }
}

// The filling as lines, and back

bool FaceFaceVHLR::buildFillBoundary(bool perspective, double scale, OwnerArr<LineVHLR>& lines) {
  A_REQUIRE(m_instance, false);
  AuxDataVHLR const& view = *m_instance->m_view;
  ElementId const id = getFillingElementId(m_face, view, m_instance);
  RefPtr<GFillingHolder> const holder = m_face->getFillingHolder(view.getDBView(), id, view.getDrawProvider());
  GFilling const* const filling = holder ? holder->getFilling() : nullptr;
  if (!filling) return A_FAIL(false, 8, "Invalid filling");
  // False means that there are no lines to work with: these fillings aren't drawn as a pattern.
  if (filling->getFlags() & (GFilling::Transparent | GFilling::Solid | GFilling::NotDrawn)) return false;
  bool const isDrafting = !(filling->getFlags() & (GFilling::ModelPattern | GFilling::AlignedPattern));
  // A drafting pattern is measured on paper and has no place in a perspective view. The answer is
  // true, but no lines are added.
  if (perspective && isDrafting) return true;

  Trf paperToModel = m_instance->getInverseTrf();
  // Lengths on paper grow to those of the model: at a scale of 0.01 they are multiplied by 100.
  // The origin isn't scaled.
  scaleTrf(paperToModel, 1 / scale, /*withOrigin=*/false);
  Arr<OwnerArr<GNode>> families;
  if (convertModelFillingToLines(*filling, getDefaultTessTol(), paperToModel, families)) return false;
  for (int family = 0; family < families.size(); ++family) {
    for (int i = families[family].size() - 1; i >= 0; --i) {
      Owner<GNode> node(families[family].take(i));
      // takePiecesFromLines reads the family back from this tag, so it must stay on the node until
      // then.
      node->setTag(family);
      Owner<LineVHLR> line = createFromGCurveOrGPoly(m_instance, this, node.get(), /*parent=*/nullptr);
      // Without a line the node is still owned here and is deleted at the end of this pass.
      if (!line) continue;
      node.release();  // from now on the line's
      updateLineViewBox(*line, perspective);
      line->setFlag(LineVHLR::OF_FILLING);
      lines.append(std::move(line));
    }
  }
  return true;
}

namespace {
struct FillingPiece {
  int family;
  UV start, end;
};
}

// Only the ends matter, so a polyline is taken as straight between its first and last point.
static bool getNodeEnds(GNode const* node, XYZ& start, XYZ& end) {
  if (node && node->isKindOf(GCurve::s_GetARunTimeClass())) {
    static_cast<GCurve const*>(node)->getEnds(start, end);
    return true;
  }
  if (!node || !node->isKindOf(GPolyLine::s_GetARunTimeClass())) return false;
  auto const* const polyline = static_cast<GPolyLine const*>(node);
  start = polyline->getCoord(0);
  end = polyline->getCoord(polyline->getNumCoords() - 1);
  return true;
}

// In the order of the lines. Fails, and then leaves the rest of them alone, when one isn't a line of a filling.
static Err takePiecesFromLines(Face const* face, OwnerArr<LineVHLR> const& lines, Arr<FillingPiece>& pieces) {
  for (int i = lines.size() - 1; i >= 0; --i) {
    XYZ start, end;
    if (!getNodeEnds(lines[i]->getGNode(), start, end)) return A_FAIL(ERR_FAILURE, 8, "Unknown GNode type");
    FillingPiece piece{lines[i]->getNodeTag(), {}, {}};
    // A piece with an end that can't be projected is dropped, but its line is released all the
    // same.
    if (!face->projectPntToSurf(start, piece.start) && !face->projectPntToSurf(end, piece.end)) pieces.append(piece);
    lines[i]->release();
  }
  // The loop ran backwards, so this restores the order of the lines.
  std::reverse(pieces.begin(), pieces.end());
  return ERR_SUCCESS;
}

void FaceFaceVHLR::rebuildFilling(double, OwnerArr<LineVHLR>& hatchLines) {
  A_REQUIRE(m_instance);
  AuxDataVHLR const& view = *m_instance->m_view;
  ElementId const id = getFillingElementId(m_face, view, m_instance);
  RefPtr<GFillingHolder> const holder = m_face->getFillingHolder(view.getDBView(), id, view.getDrawProvider());
  GFilling const* const filling = holder ? holder->getFilling() : nullptr;
  if (!filling) {
    A_WARN(8, "Invalid filling.");
    return;
  }
  Arr<FillingPiece> pieces;
  // On a failure no copy has been made yet and DONE isn't set, so the face keeps its filling.
  if (takePiecesFromLines(m_face, hatchLines, pieces)) return;

  Geometry* const workGeom = getWorkGeometry(*m_instance, *this, m_geom);
  Face* const copy = m_face->copy(/*hist=*/nullptr, workGeom, /*copyEnvelope=*/true, /*geomTakesFace=*/true);
  if (!copy) return;
  copy->setTag(m_face->getTag());
  GFilling& newFilling = *copy->getFillingForWrite();
  // With the default id the copy keeps the filling it came with.
  if (id != ElementId()) newFilling.assign(*filling);
  // Families are written one after another, and the stable sort keeps the order within each:
  // families 1, 0, 1 for pieces a, b, c give b, a, c. Pieces with almost no length in (u, v) are
  // then skipped, as they have no direction.
  std::stable_sort(pieces.begin(), pieces.end(),
                   [](FillingPiece const& a, FillingPiece const& b) { return a.family < b.family; });
  for (FillingPiece const& piece : pieces)
    if (vecDist2d(piece.start, piece.end) >= DOUBLE_EPS)
      newFilling.addFillingLine(piece.family, piece.start, piece.end);
  setFlag(DONE);
}

void FaceFaceVHLR::takeFillingFrom(FaceVHLR const& source) {
  AuxDataVHLR const* const view = source.getViewRecord();
  if (!view) return;
  // The id comes from the view and instance of the source, but it is applied to this face, whose
  // own filling is then overwritten. With the default id there is nothing to take over.
  ElementId const id = getFillingElementId(m_face, *view, source.m_instance);
  if (id == ElementId()) return;
  RefPtr<GFillingHolder> const holder = m_face->getFillingHolder(view->getDBView(), id, view->getDrawProvider());
  if (GFilling const* const filling = holder ? holder->getFilling() : nullptr)
    m_face->getFillingForWrite()->assign(*filling);
}
