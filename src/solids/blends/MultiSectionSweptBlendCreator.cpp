/*
 * Runs a whole blend from a list of profiles: construction sorts out which profiles are open and
 * gets the transport, and computeMSSB settles the vertex pairs, makes the faces and validates
 * them. Construction can fail quietly, so isConstructedOk() has to be asked before computeMSSB.
 * Pairs given through setVtxConnections before that call take the place of the computed ones. Open
 * profiles throughout give a shell without end faces; otherwise an open first or last profile is
 * replaced by a closed loop. computeLoftGeometry does the whole run along a straight path that it
 * makes itself.
 */
#include "solids/blends/MultiSectionSweptBlendCreator.h"

#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "pictor/curves/analytic/GLine.h"
#include "solids/blends/DegenLoopAndGeomGen.h"
#include "solids/blends/MultiSectionSweptBlend.h"
#include "solids/blends/VtxConnections.h"
#include "solids/transports/TransportFactory.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/validation/GeomValidationOptions.h"

static char const A_SOURCE[] = "MultiSectionSweptBlendCreator";

// The profiles, path, parameters, geometry and options are only pointed to and must outlive this
// object.
MultiSectionSweptBlendCreator::MultiSectionSweptBlendCreator(OwnerArr<CurveLoop>& profiles, GCurve const* path,
                                                             Arr<double>& params, Geometry* geometry,
                                                             CreateSweptSolidOptions const* options)
    : m_pProfiles(&profiles), m_pPath(path), m_pParams(&params), m_pGeometry(geometry), m_pOptions(options) {
  if (computeAdjustedProfileLoops()) return;
  TransportType const type = DebugModes::UseFrenetTransport.isSet() ? TRANSPORT_FRENET : TRANSPORT_CLOSEST_FRAME;
  m_constructedOk = !getTransport(type, TessEpsCntrl(/*type=*/0), m_pTransport) && m_pTransport;
}

// Stands here because deleting the owned DegenLoopAndGeomGen records needs the complete type.
MultiSectionSweptBlendCreator::~MultiSectionSweptBlendCreator() = default;

Err MultiSectionSweptBlendCreator::computeAdjustedProfileLoops() {
  int const count = m_pProfiles->size(), last = count - 1;
  if (count < 2) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Expected at least two profile curves.");
  int numOpen = 0, numInnerOpen = 0;
  for (int i = 0; i < count; ++i) {
    if (!(*m_pProfiles)[i]->isOpen()) continue;
    ++numOpen;
    if (i > 0 && i < last) ++numInnerOpen;
  }
  // Of 4 profiles, 4 open ones make a shell; if only the first or the last or both are open, those
  // ends are replaced below; an open one in between, next to closed ones, is refused.
  m_isSurfacing = numOpen == count;
  if (!m_isSurfacing && numInnerOpen > 0)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Disallowed combination of open and closed profile loops.");
  GeomGenerator* const generator = m_pGeometry ? m_pGeometry->getCurGeomGenerator() : nullptr;
  if (!generator) return A_FAIL(ERR_FAILURE, 5, "Null GeomGenerator in FormGenerationSweptBlendCell::regenGeometry.");

  for (int i = 0; i < count; ++i) m_adjustedProfileLoops.append((*m_pProfiles)[i]);
  m_isClosedToOpenLoopBlend = !m_isSurfacing && numOpen > 0;
  Owner<DegenLoopAndGeomGen>* const records[2] = {&m_pStartDegenLoop, &m_pEndDegenLoop};
  for (int end : {0, 1}) {
    records[end]->reset(new DegenLoopAndGeomGen(generator));
    // A reference to the entry, so the assignment below swaps the loop in the adjusted list while
    // the caller's profiles stay as they are.
    CurveLoop const*& profile = m_adjustedProfileLoops[end == 0 ? 0 : last];
    if (!m_isClosedToOpenLoopBlend || !profile->isOpen()) continue;
    if ((*records[end])->createDegenClosedLoop(profile)) return ERR_FAILURE;
    profile = (*records[end])->getLoop();
    m_SEProfileIsDegenRepOfOpenLoop[end] = true;
  }
  return ERR_SUCCESS;
}

void MultiSectionSweptBlendCreator::obtainSEProfileIsDegenRepOfOpenLoop(bool out[2]) const {
  for (int end : {0, 1}) out[end] = m_SEProfileIsDegenRepOfOpenLoop[end];
}

Err MultiSectionSweptBlendCreator::setVtxConnections(OwnerArr<VtxConnections> const* pVtxConnectionsInput) {
  if (!pVtxConnectionsInput) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid pVtxConnectionsInput");
  // Only the pointer is kept, so the connections must live until computeMSSB has run.
  m_pVtxConnectionsInput = pVtxConnectionsInput;
  return ERR_SUCCESS;
}

Err MultiSectionSweptBlendCreator::computeVtxConnections() {
  if (!m_isSurfacing)
    return createDefaultVertexMapping(m_pPath, *m_pTransport, m_adjustedProfileLoops, *m_pParams, &m_vtxConnections);
  Arr<int> reversedProfiles;
  return createSurfacingVertexMapping(m_pPath, *m_pTransport, *m_pProfiles, *m_pParams, &m_vtxConnections,
                                      reversedProfiles);
}

// A shell of open profiles has free edges and could not pass as a solid, hence the two types.
static bool isValidBlend(Geometry const& geometry, bool isSurfacing, bool checkSolidOrVoidOrientation) {
  GeomValidationOptions options;
  options.setGeomValidateWarnType(GVW_WARNING)
      .setGeomValidationType(isSurfacing ? GVT_OPEN_SHELL : GVT_SOLID)
      .setAllowBorderlineIntersections(false)
      .setCheckForShortEdges(false)
      .setCheckSolidOrVoidOrientation(checkSolidOrVoidOrientation);
  return geometry.validate(options);
}

Err MultiSectionSweptBlendCreator::computeMSSB(bool recomputeParamsForLinearPath, bool checkSolidOrVoidOrientation) {
  if (!m_pVtxConnectionsInput)
    if (Err const err = computeVtxConnections()) return err;
  OwnerArr<VtxConnections> const& connections = m_pVtxConnectionsInput ? *m_pVtxConnectionsInput : m_vtxConnections;
  Arr<crs::Set<VertexPair> const*> pairSets;
  // Pointers into the connections, which stay alive through the call below. The order is kept: set
  // i leads from profile i to the next.
  for (int i = 0; i < connections.size(); ++i) pairSets.append(&connections[i]->getVertexPairSet());

  if (Err const err =
          createMultiSectionSweptBlend(m_pPath, *m_pTransport, m_adjustedProfileLoops, *m_pParams, m_pGeometry,
                                       BlendHistInfo(BlendHistScheme(2)), &pairSets, /*createEndFaces=*/!m_isSurfacing,
                                       recomputeParamsForLinearPath, /*capFaceHistKey=*/-1, m_pOptions))
    return err;
  // The faces are already in the geometry and stay there when validation refuses them.
  if (!isValidBlend(*m_pGeometry, m_isSurfacing, checkSolidOrVoidOrientation)) return ERR_SINGULAR;
  if (!m_isSurfacing) return ERR_SUCCESS;
  for (GFaceIter it(m_pGeometry); !it.isDone(); it.increment()) {
    if (!it.current()) return A_FAIL(ERR_FAILURE, 8, "Unexpected - pFace is null");
    it.current()->setFlag(GF_TWO_SIDED, true);
  }
  return ERR_SUCCESS;
}

Err computeLoftGeometry(OwnerArr<CurveLoop>& profiles, Geometry* geometry, CreateSweptSolidOptions const* options) {
  // Comes before the check of the profiles, so the geometry is emptied even when the input is
  // refused.
  if (geometry) geometry->removeAll();
  if (profiles.size() < 2 || !geometry) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for computeLoftGeometry");
  Owner<GLine> path;
  Arr<double> params;
  if (MultiSectionSweptBlendCreator::createArtificialPathForLoft(profiles, path, /*locked=*/false, &params) || !path ||
      params.size() != profiles.size())
    return A_FAIL(ERR_FAILURE, 8, "Failed to compute path");
  MultiSectionSweptBlendCreator creator(profiles, path.get(), params, geometry, options);
  if (!creator.isConstructedOk()) return A_FAIL(ERR_FAILURE, 8, "Failure in MultiSectionSweptBlendCreator constructor");
  Err const err = creator.computeMSSB(/*recomputeParamsForLinearPath=*/true, /*checkSolidOrVoidOrientation=*/true);
  // Crossing faces remain recognizable to the caller. Other errors, such as the ERR_SINGULAR of a
  // failed validation, become ERR_FAILURE.
  return !err || err == ERR_INVALID_RESULT ? err : ERR_FAILURE;
}
