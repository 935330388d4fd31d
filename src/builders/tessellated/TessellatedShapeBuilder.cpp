#include "builders/tessellated/TessellatedShapeBuilder.h"

#include "basalt/Debug.h"
#include "basalt/Host.h"
#include "basalt/diagnostics/ImplementationId.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/diagnostics/Validation.h"
#include "builders/tessellated/TessDebugModes.h"
#include "pictor/curves/Tolerances.h"
#include "pictor/nodes/GPolyMesh.h"
#include "pictor/nodes/brep/GFace.h"
#include "pictor/nodes/brep/LoopEdges.h"
#include "topology/geometry/Geometry.h"
#include "topology/validation/GeomValidationInfo.h"
#include "topology/validation/GeomValidationOptions.h"

static char const A_SOURCE[] = "TessellatedShapeBuilder";

using Target = TessellatedShapeBuilderTarget;
using Fallback = TessellatedShapeBuilderFallback;
using Outcome = TessellatedShapeBuilderOutcome;

A_CLASS_NO_FACTORY(TessellatedShapeBuilder)

// --- Face sets

void TessellatedShapeBuilder::openConnectedFaceSet_(bool) {
  clearBuildResult_();
  m_isFaceSetOpen = true;
}

void TessellatedShapeBuilder::addFace_(TessellatedFace& face) {
  clearBuildResult_();
  TessFaceDesc& stored = m_currFaceSet.extend();
  stored.setMaterialId(face.getMaterialId());
  face.swapBoundary(stored.getBoundaryFW());
}

bool TessellatedShapeBuilder::doesFaceHaveEnoughLoopsAndVertices_(TessellatedFace const& face) const {
  Arr<Arr<XYZ>> const& loops = face.getBouVertices();
  return !loops.empty() && loops[0].size() >= 3;
}

void TessellatedShapeBuilder::closeConnectedFaceSet_() {
  (void)m_factory.addFaceSet(m_currFaceSet);
  cancelConnectedFaceSet_();
}

void TessellatedShapeBuilder::cancelConnectedFaceSet_() {
  m_currFaceSet.clear();
  m_isFaceSetOpen = false;
}

void TessellatedShapeBuilder::clear_() {
  cancelConnectedFaceSet_();
  m_factory.clear();
}

// --- Building

// The way of the factory for a pair of target and fallback; null for pairs that don't go together.
static TessShapeFactory::Mode const* findMode(Target::Enum target, Fallback::Enum fallback) {
  static constexpr struct {
    Target::Enum target;
    Fallback::Enum fallback;
    TessShapeFactory::Mode mode;
  } PAIRS[] = {
      {Target::Solid, Fallback::Abort, TessShapeFactory::SOLIDS_ONLY},
      {Target::AnyGeometry, Fallback::Mesh, TessShapeFactory::GEOMETRY_OR_MESH},
      {Target::Mesh, Fallback::Salvage, TessShapeFactory::MESH_ONLY},
  };
  for (auto const& pair : PAIRS)
    if (pair.target == target && pair.fallback == fallback) return &pair.mode;
  return nullptr;
}

bool TessellatedShapeBuilder::areTargetAndFallbackCompatible_(Target::Enum target, Fallback::Enum fallback) const {
  return findMode(target, fallback) != nullptr;
}

bool TessellatedShapeBuilder::isValidThickness_(double thickness) {
  return DoubleValidation::isPositiveLength_(thickness) && thickness > TessDefaults::ShortCurveTol;
}

// Messages of the host's log by number, and how grave they are.
enum DataExchangeMessage : int { DEM_DONE = 1, DEM_PARTLY_DONE = 3, DEM_FAILED = 6 };

static void reportFailure() { (void)DataExchangeLogWrapper::logMessage(DEM_FAILED, 2, false); }
static bool reportPartialSuccess() { return DataExchangeLogWrapper::logMessage(DEM_PARTLY_DONE, 1, false); }

static char const* getMessage(Err factoryError) {
  switch (factoryError) {
    case ERR_BAD_ARGUMENTS:
      return "Could not create solid.";
    case ERR_TOO_LARGE:
      return "The geometric object contains too many faces to import.  The upper memory limit for a geometric object "
             "is "
             "approximately 25MB; objects larger than that may cause significant performance issues in Tavro.  Please "
             "simplify the geometry in the sending application before re-importing.";
    default:
      return "Could not create consistent vertex list.";
  }
}

void TessellatedShapeBuilder::build_() {
  clearBuildResult_();
  m_buildResult = build(m_target, m_fallback, m_graphicsStyleId, getImplementationId(A_SOURCE));
}

Owner<TessellatedShapeBuilderResult> TessellatedShapeBuilder::build_(Target::Enum target, Fallback::Enum fallback,
                                                                     ElementId const& graphicsStyleId,
                                                                     FunctionId const& callerId) const {
  Owner<TessellatedShapeBuilderResult> result(new TessellatedShapeBuilderResult(m_factory.getFaceSets().size()));
  if (target == Target::Solid && TessDebugModes::forcePolymeshes.isSet()) return result;
  TessShapeFactory::Mode const* const mode = findMode(target, fallback);
  if (!mode) {
    A_WARN(8, "The requested combination of 'target' and 'fallback' is not currently supported");
    return result;
  }

  AString const logName = AString::format("<%s>__ %d", m_logString.c_str(), m_logInteger), logFileName = "logHruFile";
  OwnerArr<GNode> nodes;
  bool hasInvalidData = false, areSolidsExpected = true;
  if (Err const err = m_factory.build(*mode, nodes, hasInvalidData, areSolidsExpected, result->getIssues(), &logName,
                                      &logFileName)) {
    reportFailure();
    throw InvalidOperationException(callerId, getMessage(err));
  }

  Outcome::Enum const outcome = validateBuiltData_(nodes, areSolidsExpected);
  if (!DataExchangeLogWrapper::logMessage(DEM_DONE, 0, true))
    throw OperationCanceledException(callerId, "Cancelled by user", true);
  if (graphicsStyleId != ElementId()) setDefaultGStyleId_(graphicsStyleId, nodes);
  result->set(outcome, hasInvalidData, nodes);
  return result;
}

// --- Checks of the result

// What a body proved to be. One that is nothing of these has to go.
enum class BuiltBody { INVALID, SHEET, SOLID };

static BuiltBody judgeSheet(Geometry const& geometry) {
  GeomValidationInfo info;
  if (geometry.validate(GVT_OPEN_SHELL, &info)) return BuiltBody::SHEET;
  reportFailure();
  return A_FAIL(BuiltBody::INVALID, 8, "Geometry doesn't pass validation - deleted.");
}

// A solid that is merely open or turned round may still do as an open shell.
static BuiltBody judgeSolid(Geometry const& geometry) {
  GeomValidationInfo info;
  if (geometry.validate(GVT_SOLID, &info)) return BuiltBody::SOLID;
  switch (info.getGeomValidationInfoType()) {
    case GVI_SOLID_OR_VOID_NOT_CLOSED:
    case GVI_SOLID_OR_VOID_HAS_WRONG_ORIENTATION:
    case GVI_SOLID_OR_VOID_HAS_ACTIVE_TWO_SIDED_FACES:
      break;
    default:
      reportFailure();
      return A_FAIL(BuiltBody::INVALID, 8, "Geometry doesn't pass validation - deleted.");
  }
  if (geometry.validate(GVT_OPEN_SHELL, &info)) {
    (void)reportPartialSuccess();
    return A_FAIL(BuiltBody::SHEET, 8,
                  "Expected a solid, but the Geometry could only be validated as an open manifold.");
  }
  reportFailure();
  return A_FAIL(
      BuiltBody::INVALID, 8,
      "Geometry that was expected to be a solid doesn't pass validation as either a solid or an open manifold. "
      "Deleted invalid Geometry.");
}

Outcome::Enum TessellatedShapeBuilder::validateBuiltData_(OwnerArr<GNode>& nodes, bool areSolidsExpected) const {
  int meshCount = 0, solidCount = 0, sheetCount = 0, otherCount = 0;
  for (int i = nodes.size(); i-- > 0;) {
    if (dynamic_cast<GPolyMesh const*>(nodes[i])) {
      ++meshCount;
      continue;
    }
    auto const* const geometry = dynamic_cast<Geometry const*>(nodes[i]);
    if (!geometry) {
      ++otherCount;
      continue;
    }
    switch (areSolidsExpected ? judgeSolid(*geometry) : judgeSheet(*geometry)) {
      case BuiltBody::SOLID:
        ++solidCount;
        break;
      case BuiltBody::SHEET:
        ++sheetCount;
        break;
      case BuiltBody::INVALID:
        nodes.remove(i);
        break;
    }
  }

  int const bodyCount = solidCount + sheetCount;
  if (otherCount > 0 || meshCount > 1 || bodyCount > 1) {
    A_WARN(8, "TSB factory constructed something unexpected");
    if (!reportPartialSuccess()) throw InvalidOperationException(getImplementationId(A_SOURCE), "Cancelled by user");
  }
  if (meshCount + bodyCount == 0) {
    (void)reportPartialSuccess();
    return Outcome::Nothing;
  }
  if (meshCount > 0) return bodyCount > 0 ? Outcome::Mixed : Outcome::Mesh;
  return solidCount > 0 ? Outcome::Solid : Outcome::Sheet;
}

// --- Graphics style

static void setMissingStyle(GNode& node, ElementId id) {
  if (node.getGStyleId() == ElementId()) node.setGStyleId(id);
}

static void setMissingStyles(GBRep const& body, ElementId id) {
  for (GFaceIter it(&body, /*activeOnly=*/false, /*withRegions=*/false); !it.isDone(); it.increment()) {
    GFace& face = *it.current();
    setMissingStyle(face, id);
    for (GEdgeLoop const* loop = face.getFirstGLoop(); loop; loop = loop->m_pNextLoop)
      for (GEdge* edge : LoopEdges(*loop)) setMissingStyle(*edge, id);
  }
}

void TessellatedShapeBuilder::setDefaultGStyleId_(ElementId id, OwnerArr<GNode>& nodes) const {
  for (int i = 0; i < nodes.size(); ++i) {
    if (auto* const mesh = dynamic_cast<GPolyMesh*>(nodes[i])) {
      setMissingStyle(*mesh, id);
      if (mesh->m_styleId2 == ElementId()) mesh->m_styleId2 = id;
    } else if (auto const* const body = dynamic_cast<GBRep const*>(nodes[i])) {
      setMissingStyles(*body, id);
    }
  }
}

// --- Dump

void TessellatedShapeBuilder::dump(ADumpContext& context) const {
  context.printf("TessellatedShapeBuilder : isFaceSetOpen=%d\n", m_isFaceSetOpen);
  context.addIndent(6);
  m_factory.dump(context);
  context.addIndent(-6);
  int const faceCount = m_currFaceSet.size();
  context.printf("   face set with %d faces :\n", faceCount);
  for (int f = 0; f < faceCount; ++f) {
    Arr<Arr<XYZ>> const& loops = m_currFaceSet[f].getBoundary();
    context.printf("      face %d/%d with %d loops :\n", f, faceCount, loops.size());
    for (int l = 0; l < loops.size(); ++l) {
      context.printf("         loop %d/%d with %d points :", l, loops.size(), loops[l].size());
      dumpLoopPoints(context, loops[l]);
    }
  }
}
