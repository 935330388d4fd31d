// What a caller says about the surface of a face.
#pragma once

#include "basalt/Containers.h"
#include "basalt/Geometry.h"
#include "basalt/Objects.h"
#include "basalt/diagnostics/Exceptions.h"
#include "gensrc/PublicEnums.h"

class NurbsSurfaceData;
class SurfParamTrf;
class Surface;
class TempImportNurbsSurf;

// The surface kept may be a simpler one than the caller gave, with other parameters; the transform leads from the
// parameters in which the caller gives curves on the face to those of the surface kept.
class BRepBuilderSurfaceGeometry : public AObject, public ReferenceableClass {
  A_RUNTIME(BRepBuilderSurfaceGeometry, AObject)

  // Copies of the surface, which must be of a kind that BRepBuilder::isPermittedSurfaceType accepts.
  static Owner<BRepBuilderSurfaceGeometry> create(Surface const& surface, Envelope const* envelope = nullptr);
  static Owner<BRepBuilderSurfaceGeometry> create(Surface const& surface, SurfParamTrf const& trfToSurface,
                                                  Envelope const* envelope = nullptr);
  // Control points with v fastest. InvalidOperationException: the surface has creases, or is too large to be converted.
  static Owner<BRepBuilderSurfaceGeometry> createNURBSSurface(int degreeU, int degreeV, Arr<double> const& knotsU,
                                                              Arr<double> const& knotsV, Arr<XYZ> const& controlPoints,
                                                              Arr<double> const& weights, bool reverseOrientation,
                                                              Envelope const* envelope = nullptr);
  static Owner<BRepBuilderSurfaceGeometry> createNURBSSurface(int degreeU, int degreeV, Arr<double> const& knotsU,
                                                              Arr<double> const& knotsV, Arr<XYZ> const& controlPoints,
                                                              bool reverseOrientation,
                                                              Envelope const* envelope = nullptr);
  ~BRepBuilderSurfaceGeometry() override;

  BRepBuilderSurfaceGeomType::Enum getSurfaceGeomType() const { return getSurfaceGeomType_(); }
  bool isCoordPeriodic(int uvIdx, double* period = nullptr) const;
  Envelope getEnvelope() const { return getEnvelope_(); }  // unset: none was given, or none could be kept
  SurfParamTrf const* getSurfParamTrfOrigToTavro() const { return m_pSurfParamTrfOrigToTavro.get(); }  // null: none

 protected:
  BRepBuilderSurfaceGeometry();

  virtual BRepBuilderSurfaceGeomType::Enum getSurfaceGeomType_() const = 0;
  virtual bool isCoordPeriodic_(int uvIdx, double* period) const = 0;

  void setEnvelope(Envelope const& envelope) { setEnvelope_(envelope); }
  void acquireSurfParamTrfOrigToTavro(Owner<SurfParamTrf>* other);  // null: deletes the one held

  // Warns of places where the surface is less than curvature continuous, if it has any. checkG2: where its shape is.
  bool debugInformOfDiscontinuities(Surface const* surf, bool checkG2) const;
  void debugInformOfDiscontinuitiesIfAsked(Surface const* surf) const;

 private:
  static Owner<BRepBuilderSurfaceGeometry> create_(Surface const& surface, Envelope const* envelope);
  static Owner<BRepBuilderSurfaceGeometry> create_(Surface const& surface, SurfParamTrf const& trfToSurface,
                                                   Envelope const* envelope);
  static Owner<BRepBuilderSurfaceGeometry> createInternal(FunctionId const& id, Surface const& surface,
                                                          SurfParamTrf const* trfToSurface, Envelope const* envelope);
  static Owner<BRepBuilderSurfaceGeometry> createInternal_(FunctionId const& id, Surface const& surface,
                                                           SurfParamTrf const* trfToSurface, Envelope const* envelope);
  static Owner<BRepBuilderSurfaceGeometry> createNURBSSurface_(int degreeU, int degreeV, Arr<double> const& knotsU,
                                                               Arr<double> const& knotsV, Arr<XYZ> const& controlPoints,
                                                               Arr<double> const& weights, bool reverseOrientation,
                                                               Envelope const* envelope);
  static Owner<BRepBuilderSurfaceGeometry> createNURBSSurface_(int degreeU, int degreeV, Arr<double> const& knotsU,
                                                               Arr<double> const& knotsV, Arr<XYZ> const& controlPoints,
                                                               bool reverseOrientation, Envelope const* envelope);
  static Owner<BRepBuilderSurfaceGeometry> createNURBSSurfaceInternal(
      FunctionId const& id, int degreeU, int degreeV, Arr<double> const& knotsU, Arr<double> const& knotsV,
      Arr<XYZ> const& controlPoints, bool reverseOrientation, Arr<double> const* weights, Envelope const* envelope);
  static Owner<BRepBuilderSurfaceGeometry> createNURBSSurfaceInternal_(
      FunctionId const& id, int degreeU, int degreeV, Arr<double> const& knotsU, Arr<double> const& knotsV,
      Arr<XYZ> const& controlPoints, bool reverseOrientation, Arr<double> const* weights, Envelope const* envelope);

  Envelope getEnvelope_() const { return m_envelope; }
  void setEnvelope_(Envelope const& envelope) { m_envelope = envelope; }
  bool debugInformOfDiscontinuities_(Surface const* surf, bool checkG2) const;

  Envelope m_envelope;
  Owner<SurfParamTrf> m_pSurfParamTrfOrigToTavro;
};

// One of the module's own surfaces.
class BRepBuilderTavroSurfaceGeometry : public BRepBuilderSurfaceGeometry {
  A_RUNTIME(BRepBuilderTavroSurfaceGeometry, BRepBuilderSurfaceGeometry)

  ~BRepBuilderTavroSurfaceGeometry() override;
  Surface const* getSurface() const { return getSurface_(); }

 private:
  friend BRepBuilderSurfaceGeometry;
  BRepBuilderTavroSurfaceGeometry(Surface const& surface, SurfParamTrf const* trfToSurface);
  void constructor_(Surface const& surface, SurfParamTrf const* trfToSurface);

  Surface const* getSurface_() const { return m_pSurf.get(); }
  BRepBuilderSurfaceGeomType::Enum getSurfaceGeomType_() const override {
    return BRepBuilderSurfaceGeomType::TavroSurface;
  }
  bool isCoordPeriodic_(int uvIdx, double* period) const override;

  Owner<Surface> m_pSurf;
};

// A NURBS surface, as the surface of the module that took its place.
class BRepBuilderNurbsSurfaceGeometry : public BRepBuilderSurfaceGeometry {
  A_RUNTIME(BRepBuilderNurbsSurfaceGeometry, BRepBuilderSurfaceGeometry)

  ~BRepBuilderNurbsSurfaceGeometry() override;
  Surface const* getSurface() const { return getSurface_(); }
  // Null unless the debug mode "BRBMapFacesToNurbsSurfaces" was on when this was made.
  TempImportNurbsSurf const* dbgGetNurbsSurface() const { return m_pNurbsSurf.get(); }

 private:
  friend BRepBuilderSurfaceGeometry;
  BRepBuilderNurbsSurfaceGeometry(FunctionId const& id, NurbsSurfaceData& data, Envelope const* envelope);
  void constructor_(FunctionId const& id, NurbsSurfaceData& data, Envelope const* envelope);

  Surface const* getSurface_() const { return m_pSurf.get(); }
  BRepBuilderSurfaceGeomType::Enum getSurfaceGeomType_() const override {
    return BRepBuilderSurfaceGeomType::NurbsSurface;
  }
  bool isCoordPeriodic_(int uvIdx, double* period) const override;

  Owner<Surface> m_pSurf;
  Owner<TempImportNurbsSurf> m_pNurbsSurf;
};
