// The faces of a blend through several sections.
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "history/FaceHist.h"
#include "intersection/surfaceSurface/DisallowedIntersections.h"
#include "pictor/curves/GCurve.h"
#include "pictor/nodes/TagOf.h"
#include "solids/blends/CappingShell.h"
#include "solids/blends/CreateMultiSectionSweptBlendFace.h"
#include "solids/blends/MSSBConnectionHelper.h"
#include "solids/blends/MultiSectionSweptBlend.h"
#include "solids/blends/ProfileLoopOpenInfo.h"
#include "solids/blends/StitchOpenEnd.h"
#include "solids/sweeps/CreateSweptSolidOptions.h"
#include "solids/transports/Transport.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "CreateBlend";

namespace {

// Makes the faces of one blend and keeps them in m_sides, which the later steps read. So
// addSideFaces has to run first: stitching an end takes its edges from there, and so does the
// crossing test its faces when there are no caps. The path, transport, sections, parameters and
// history are held by reference and must outlive the builder.
class MultiSectionFacesBuilder {
 public:
  MultiSectionFacesBuilder(GCurve const& path, Transport const& transport, OwnerArr<BlendSection> const& sections,
                           Arr<double> const& params, Geometry* geometry, BlendHistInfo const& histInfo,
                           CreateSweptSolidOptions const* options)
      : m_path(path),
        m_transport(transport),
        m_sections(sections),
        m_params(params),
        m_geom(geometry),
        m_histInfo(histInfo),
        m_options(options) {}

  Err addSideFaces(OwnerArr<MSSBFaceDetails> const& details);
  Err closeEnd(int end, int capFaceHistKey);
  Err checkIntersections(bool includesCaps) const;

 private:
  // Edges stay null until a neighbour or the making of the face supplies them. The number of an
  // end, 0 or 1, is also the index into sections.
  struct SideFace {
    int sections[2];  // the first and the last
    Face* face = nullptr;
    Edge *bottom = nullptr, *top = nullptr;
    Edge *start = nullptr, *end = nullptr;
  };

  Err addSideFace(MSSBFaceDetails const& details, SideFace* side) const;
  void takeEdgesOfNeighbors(MSSBFaceDetails const& details, SideFace* side) const;
  Err stitchEnd(int end) const;
  Err addCap(int end, int capFaceHistKey) const;

  int getSectionAt(int end) const { return end == 0 ? 0 : m_sections.size() - 1; }

  GCurve const& m_path;
  Transport const& m_transport;
  OwnerArr<BlendSection> const& m_sections;
  Arr<double> const& m_params;
  Geometry* m_geom;
  BlendHistInfo const& m_histInfo;
  CreateSweptSolidOptions const* m_options;
  Arr<SideFace> m_sides;
};

// --- Side faces

Err MultiSectionFacesBuilder::addSideFaces(OwnerArr<MSSBFaceDetails> const& details) {
  // The entries must exist before the loop, because a neighbour may have a higher number than k;
  // its edges then read as null instead of lying out of range.
  m_sides.resize(details.size());
  for (int k = 0; k < details.size(); ++k) {
    m_sides[k].sections[0] = details[k]->m_firstSection;
    m_sides[k].sections[1] = details[k]->m_lastSection;
    // With two faces that meet along both sides, face 0 finds no edges on face 1 and gets both
    // made. Face 1 then takes its start from the end of face 0 and its end from the start of face
    // 0, so the edges are shared.
    takeEdgesOfNeighbors(*details[k], &m_sides[k]);
    if (Err const err = addSideFace(*details[k], &m_sides[k])) return err;
  }
  return ERR_SUCCESS;
}

// Those that are there already. The others will be made, and taken by the neighbours.
void MultiSectionFacesBuilder::takeEdgesOfNeighbors(MSSBFaceDetails const& details, SideFace* side) const {
  if (details.m_startNeighbor >= 0) side->start = m_sides[details.m_startNeighbor].end;
  if (details.m_endNeighbor >= 0) side->end = m_sides[details.m_endNeighbor].start;
  if (details.m_faceBelow >= 0) side->bottom = m_sides[details.m_faceBelow].top;
  if (details.m_faceAbove >= 0) side->top = m_sides[details.m_faceAbove].bottom;
}

Err MultiSectionFacesBuilder::addSideFace(MSSBFaceDetails const& details, SideFace* side) const {
  int const first = details.m_firstSection, last = details.m_lastSection;
  Arr<GCurve const*> const& curves = details.m_sectionCurves;
  if (curves.size() != last - first + 1) return A_FAIL(ERR_FAILURE, 5, "Invalid number of sections");
  if (!curves[0] && !curves[1]) return A_FAIL(ERR_TOPOLOGY, 8, "Error: Bottom and next blend curves are NULL");
  // Cut down to the face's own stretch, so that params[i] belongs to curves[i]: a face from
  // section 2 to 4 has 3 curves and gets m_params[2] to m_params[4].
  Arr<double> params;
  for (int i = first; i <= last; ++i) params.append(m_params[i]);

  // Without a curve at the bottom the complement of the section tells that the tag comes from the next one.
  FaceHist const faceHist(m_histInfo.m_sideFaceType, curves[0] ? first : ~first, tagOf(curves[curves[0] ? 0 : 1]));
  EdgeHist const bottomHist(MSSBCurveEdge, tagOf(curves.front()), first, -1);
  EdgeHist const topHist(MSSBCurveEdge, tagOf(curves.back()), last, -1);
  // An edge along the path has no section curve to name it. The ids of its vertices on the first
  // section and the next one do, together with the last section.
  EdgeHist const startHist(MSSBVerticalEdge, details.m_startVertexId, details.m_startVertexIdOnNext, last);
  EdgeHist const endHist(MSSBVerticalEdge, details.m_endVertexId, details.m_endVertexIdOnNext, last);
  Err const err = createMultiSectionSweptBlendFace(&m_path, &m_transport, params, curves, details.m_firstStartPnt,
                                                   details.m_lastStartPnt, &bottomHist, &topHist, &startHist, &endHist,
                                                   &faceHist, m_geom, &side->face, &side->bottom, &side->top,
                                                   &side->start, &side->end, m_options);
  // Singular and invalid results reach the caller as they are; other errors are flattened to
  // ERR_FAILURE.
  return !err || err == ERR_SINGULAR || err == ERR_INVALID_RESULT ? err : ERR_FAILURE;
}

// --- Ends

Err MultiSectionFacesBuilder::closeEnd(int end, int capFaceHistKey) {
  // Set by the call below, whose return value only tells failure. A folded end has the edges of
  // its side faces stitched and gets no cap.
  bool isFolded = false;
  if (isBlendSectionOpenEndOfClosedToOpenBlend(m_sections[getSectionAt(end)], &isFolded)) return ERR_FAILURE;
  return isFolded ? stitchEnd(end) : addCap(end, capFaceHistKey);
}

Err MultiSectionFacesBuilder::stitchEnd(int end) const {
  int const section = getSectionAt(end);
  Arr<Edge*> edges;
  // Faces that stop short of the end are passed over: with 4 sections, end 1 is section 3, and a
  // face from 0 to 2 does not count.
  for (SideFace const& side : m_sides)
    if (side.sections[end] == section) edges.append(end == 0 ? side.bottom : side.top);
  return stitchEdgesAtOpenEndOfClosedToOpenBlend(m_sections[section], &edges, m_geom) ? ERR_FAILURE : ERR_SUCCESS;
}

// The cap looks out of the solid, and its loop runs counter-clockwise about that direction.
Err MultiSectionFacesBuilder::addCap(int end, int capFaceHistKey) const {
  int const section = getSectionAt(end);
  CurveLoop const* const profile = m_sections[section]->m_pLoop.get();
  if (!profile) return A_FAIL(ERR_FAILURE, 5, "Invalid curve loop");
  // flip() works in place, so it gets a copy; the section's own loop stays as the side faces used
  // it.
  Owner<CurveLoop> const loop = profile->copy(/*keepTags=*/true);
  double outwards[3];
  m_path.evaluate(/*normalized=*/false, m_params[section], nullptr, nullptr, nullptr, outwards);
  // The solid lies ahead of the first section. For a path along +z the tangent (0, 0, 1) points
  // outwards at end 1 but into the solid at end 0, so there both the loop and the direction are
  // reversed; reversing just one would break the counter-clockwise rule. At end 1 the loop is used
  // as it is, which relies on the sections having been turned to the tangent.
  if (end == 0) {
    loop->flip();
    vecScale(outwards, -1, outwards);
  }
  Arr<CurveLoop const*> loops;
  loops.append(loop.get());
  CappingHistInfo const hist = {end == 0 ? m_histInfo.m_bottomEndFaceType : m_histInfo.m_topEndFaceType, capFaceHistKey,
                                MSSBCurveEdge, -1, section};
  if (computeCappingShell(loops, &outwards, m_geom, hist, /*reversedLoops=*/false, /*trySingleFaceFirst=*/true,
                          /*cap=*/nullptr, m_options ? &m_options->getAutoCreasingVersion() : nullptr))
    return A_FAIL(ERR_FAILURE, 5, "Failure in creating cap faces");
  return ERR_SUCCESS;
}

// --- Check

Err MultiSectionFacesBuilder::checkIntersections(bool includesCaps) const {
  Arr<Face const*> faces;
  // With caps the whole geometry is searched, including faces that were in it before this blend;
  // without them only the side faces made here.
  if (includesCaps) {
    for (GFaceIter it(m_geom); !it.isDone(); it.increment()) {
      if (!it.current()) return A_FAIL(ERR_FAILURE, 5, "Null face in Geometry.");
      faces.append(asFace(it.current()));
    }
  } else {
    for (SideFace const& side : m_sides) faces.append(side.face);
  }
  bool const skipsAnalytic = true;
  bool const* const skip = m_options && m_options->getDoNotCheckAnalyticSurfsForInt() ? &skipsAnalytic : nullptr;
  for (int i = 0; i < faces.size(); ++i) {
    // Starting at i + 1 tests a pair once and never a face against itself: 4 side faces and 2 caps
    // give 15 pairs.
    for (int j = i + 1; j < faces.size(); ++j) {
      bool isFound = false;
      // A test that breaks down is ERR_FAILURE; a crossing that it finds is ERR_INVALID_RESULT,
      // which computeLoftGeometry lets through to its caller.
      if (facesOrSurfsHaveDisallowedIntersection(faces[i], /*surface1=*/nullptr, faces[j], /*surface2=*/nullptr,
                                                 &m_geom->getTessEpsCntrl(), &isFound, skip))
        return ERR_FAILURE;
      if (isFound) return ERR_INVALID_RESULT;
    }
  }
  return ERR_SUCCESS;
}

}

// Side faces come first, then the ends, which may need their edges, and last the crossing test.
// The sections must already be turned to the path's tangent.
Err createMultiSectionBlendFaces(GCurve const* path, Transport const& transport, OwnerArr<BlendSection>& sections,
                                 Arr<double>& params, bool createEndFaces, Geometry* geometry,
                                 BlendHistInfo const& histInfo, Arr<crs::Set<VertexPair>>* vertexPairSets,
                                 bool recomputeParamsForLinearPath, int capFaceHistKey,
                                 CreateSweptSolidOptions const* options) {
  // Without a generator the corners have no ids.
  if (!path || !geometry || !geometry->getCurGeomGenerator())
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for createMultiSectionBlendFaces");
  if (sections.size() < 2 || params.size() != sections.size())
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid sectiond data for createMultiSectionBlendFaces.");
  int const last = sections.size() - 1;
  if (Err const err = checkOpenProfiles(ProfileLoopOpenInfo(&sections, 0, last), createEndFaces)) return err;

  MSSBConnectionHelper const helper(&sections, vertexPairSets, geometry->getCurGeomGenerator());
  if (!helper.isValid()) return A_FAIL(ERR_FAILURE, 5, "Invalid connection helper");
  if (helper.getFaceDetails().empty()) return A_FAIL(ERR_FAILURE, 5, "Invalid number of side faces");
  // Overwrites the caller's parameters, and has to come before the side faces, which are made with
  // them. On a line the tangent is the same everywhere, so the caps keep their direction.
  if (recomputeParamsForLinearPath && path->curveType() == GCT_LINE && helper.computeSectionParameters(&params))
    return ERR_FAILURE;

  MultiSectionFacesBuilder builder(*path, transport, sections, params, geometry, histInfo, options);
  if (Err const err = builder.addSideFaces(helper.getFaceDetails())) return err;
  if (createEndFaces) {
    if (sections[0]->isOpen() || sections[last]->isOpen())
      return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for createMultiSectionBlendFaces");
    for (int end : {1, 0})
      if (Err const err = builder.closeEnd(end, capFaceHistKey)) return err;
  }
  return builder.checkIntersections(/*includesCaps=*/createEndFaces);
}
