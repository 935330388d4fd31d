// Builds solids, open shells or a mesh from planar polygons, which the caller groups into connected face sets.
#pragma once

#include "basalt/diagnostics/Exceptions.h"
#include "builders/ShapeBuilder.h"
#include "builders/tessellated/MeshFromGeometryOperationResult.h"
#include "builders/tessellated/TessShapeFactory.h"
#include "builders/tessellated/TessellatedFace.h"
#include "builders/tessellated/TessellatedShapeBuilderResult.h"

class CurveLoop;

class TessellatedShapeBuilder : public ShapeBuilder {
  A_RUNTIME(TessellatedShapeBuilder, ShapeBuilder)

  TessellatedShapeBuilder();
  void dump(ADumpContext& context) const override;

  // --- Face sets. Opening one, adding to it and building discard the result of the last build. The faces of a set may run
  // either way, and whether they make a solid is found out: the flag isn't used.

  void openConnectedFaceSet(bool isSolid);
  void addFace(TessellatedFace& face);  // takes its loops over
  bool doesFaceHaveEnoughLoopsAndVertices(TessellatedFace const& face) const;
  void closeConnectedFaceSet();
  void cancelConnectedFaceSet();
  void clear();  // all sets, open or closed

  bool getIsFaceSetOpen() const { return m_isFaceSetOpen; }
  bool isFaceSetClosed() const { return isFaceSetClosed_(); }
  bool isFaceSetNotEmpty() const { return isFaceSetNotEmpty_(); }
  bool hasClosedFaceSets() const { return hasClosedFaceSets_(); }
  int getNumberOfCompletedFaceSets() const;
  Arr<Arr<TessFaceDesc>> const& getClosedFaceSets() const { return m_factory.getFaceSets(); }
  Arr<TessFaceDesc> const& getCurrFaceSet() const { return m_currFaceSet; }
  TessShapeFactory const& getFactory() const { return m_factory; }
  TessShapeFactory& getFactoryFW() { return m_factory; }

  // --- What to build, and what instead when that can't be. The build refuses all but three pairs:
  // - AnyGeometry and Mesh, from the start: a solid or an open shell where possible, and a mesh of the rest. A corner more
  //   than 0.00005 feet off its polygon's plane leaves only a mesh, in which the polygon is missing. So give polygons whose
  //   corners were rounded one by one as triangles, such as the slopes of a hipped roof that stands askew.
  // - Solid and Abort: the build throws when the faces don't make a solid; for such a corner it only says "Could not
  //   create consistent vertex list." Then there is no result with the issues: a build with the first pair tells them.
  // - Mesh and Salvage: a mesh of what can be used.

  TessellatedShapeBuilderTarget::Enum getTarget() const { return m_target; }
  void setTarget(TessellatedShapeBuilderTarget::Enum target);
  TessellatedShapeBuilderFallback::Enum getFallback() const { return m_fallback; }
  void setFallback(TessellatedShapeBuilderFallback::Enum fallback);
  bool areTargetAndFallbackCompatible(TessellatedShapeBuilderTarget::Enum target,
                                      TessellatedShapeBuilderFallback::Enum fallback) const;
  ElementId getGraphicsStyleId() const { return m_graphicsStyleId; }
  void setGraphicsStyleId(ElementId id) { m_graphicsStyleId = id; }  // for created nodes that have none
  AString getLogString() const { return m_logString; }
  void setLogString(AString const& text) { m_logString = text; }
  int getLogInteger() const { return m_logInteger; }
  void setLogInteger(int number) { m_logInteger = number; }
  AString getOwnerInfo() const { return m_ownerInfo; }
  void setOwnerInfo(AString const& text) { m_ownerInfo = text; }

  // --- Building. The closed sets stay and can be built again.

  void build();
  Owner<TessellatedShapeBuilderResult> getBuildResult();  // hands it over
  void clearBuildResult() { clearBuildResult_(); }

  // A mesh of the walls that the loops sweep over, without caps.
  static Owner<MeshFromGeometryOperationResult> createMeshByExtrusion(OwnerArr<CurveLoop> const& loops,
                                                                      XYZ const& extrusionDirection,
                                                                      double extrusionDistance, ElementId materialId);

 private:
  void openConnectedFaceSet_(bool isSolid);
  void addFace_(TessellatedFace& face);
  bool doesFaceHaveEnoughLoopsAndVertices_(TessellatedFace const& face) const;
  void closeConnectedFaceSet_();
  void cancelConnectedFaceSet_();
  void clear_();
  bool isFaceSetClosed_() const { return !m_isFaceSetOpen; }
  bool isFaceSetNotEmpty_() const { return !m_currFaceSet.empty(); }
  bool hasClosedFaceSets_() const { return !m_factory.getFaceSets().empty(); }
  int getNumberOfCompletedFaceSets_() const { return m_factory.getFaceSets().size(); }
  bool areTargetAndFallbackCompatible_(TessellatedShapeBuilderTarget::Enum target,
                                       TessellatedShapeBuilderFallback::Enum fallback) const;
  void build_();
  Owner<TessellatedShapeBuilderResult> getBuildResult_() { return std::move(m_buildResult); }
  void clearBuildResult_() { m_buildResult.reset(); }
  static Owner<MeshFromGeometryOperationResult> createMeshByExtrusion_(OwnerArr<CurveLoop> const& loops,
                                                                       XYZ const& extrusionDirection,
                                                                       double extrusionDistance, ElementId materialId);
  static bool isValidThickness_(double thickness);

  // Exceptions carry the caller's identity.
  Owner<TessellatedShapeBuilderResult> build(TessellatedShapeBuilderTarget::Enum target,
                                             TessellatedShapeBuilderFallback::Enum fallback,
                                             ElementId const& graphicsStyleId, FunctionId const& callerId) const;
  Owner<TessellatedShapeBuilderResult> build_(TessellatedShapeBuilderTarget::Enum target,
                                              TessellatedShapeBuilderFallback::Enum fallback,
                                              ElementId const& graphicsStyleId, FunctionId const& callerId) const;
  // Deletes the nodes that are no sound geometry.
  TessellatedShapeBuilderOutcome::Enum validateBuiltData_(OwnerArr<GNode>& nodes, bool areSolidsExpected) const;
  void setDefaultGStyleId_(ElementId id, OwnerArr<GNode>& nodes) const;

  Arr<TessFaceDesc> m_currFaceSet;
  bool m_isFaceSetOpen = false;
  TessShapeFactory m_factory;
  TessellatedShapeBuilderTarget::Enum m_target = TessellatedShapeBuilderTarget::AnyGeometry;
  TessellatedShapeBuilderFallback::Enum m_fallback = TessellatedShapeBuilderFallback::Mesh;
  ElementId m_graphicsStyleId;
  Owner<TessellatedShapeBuilderResult> m_buildResult;
  AString m_logString;
  int m_logInteger = -1;
  AString m_ownerInfo;
};
