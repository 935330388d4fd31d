// What a caller says about the curve of an edge.
#pragma once

#include <optional>

#include "basalt/Containers.h"
#include "basalt/Objects.h"
#include "gensrc/PublicEnums.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"

class BRepBuilderEdgeGeometry : public AObject, public ReferenceableClass {
  A_RUNTIME(BRepBuilderEdgeGeometry, AObject)

  // A line or an arc wherever the curve is one in disguise. The curve must be bounded, with its ends apart.
  static Owner<BRepBuilderEdgeGeometry> create(GCurve const& curve);
  static Owner<BRepBuilderEdgeGeometry> create(XYZ const& startPoint, XYZ const& endPoint);

  Owner<BRepBuilderEdgeGeometry> copy() const { return Owner<BRepBuilderEdgeGeometry>(copyVirtual()); }
  BRepBuilderEdgeGeomType::Enum getEdgeGeomType() const { return getEdgeGeomType_(); }
  GCurve const* getGCurve() const { return getGCurve_(); }  // null only after a failed copy

 protected:
  BRepBuilderEdgeGeometry() = default;
  BRepBuilderEdgeGeometry(BRepBuilderEdgeGeometry const&) = default;
  BRepBuilderEdgeGeometry& operator=(BRepBuilderEdgeGeometry const&) = default;

  virtual BRepBuilderEdgeGeometry* copyVirtual() const = 0;
  virtual BRepBuilderEdgeGeomType::Enum getEdgeGeomType_() const = 0;
  virtual GCurve const* getGCurve_() const = 0;

 private:
  static Owner<BRepBuilderEdgeGeometry> create_(GCurve const& curve);
  static Owner<BRepBuilderEdgeGeometry> create_(XYZ const& startPoint, XYZ const& endPoint);
};

class BRepBuilderLinearEdgeGeometry : public BRepBuilderEdgeGeometry {
  A_RUNTIME(BRepBuilderLinearEdgeGeometry, BRepBuilderEdgeGeometry)

  BRepBuilderLinearEdgeGeometry(BRepBuilderLinearEdgeGeometry const&) = default;
  BRepBuilderLinearEdgeGeometry& operator=(BRepBuilderLinearEdgeGeometry const& other);
  Owner<BRepBuilderLinearEdgeGeometry> copy() const { return Owner<BRepBuilderLinearEdgeGeometry>(copyVirtual()); }

 private:
  friend BRepBuilderEdgeGeometry;
  BRepBuilderLinearEdgeGeometry(XYZ const& startPoint, XYZ const& endPoint);
  void constructor_(XYZ const& startPoint, XYZ const& endPoint);

  BRepBuilderLinearEdgeGeometry* copyVirtual() const override { return new BRepBuilderLinearEdgeGeometry(*this); }
  BRepBuilderEdgeGeomType::Enum getEdgeGeomType_() const override {
    return BRepBuilderEdgeGeomType::LinearEdgeEndPnts3D;
  }
  GCurve const* getGCurve_() const override { return &m_line; }

  GLine m_line;
};

class BRepBuilderArcEdgeGeometry : public BRepBuilderEdgeGeometry {
  A_RUNTIME(BRepBuilderArcEdgeGeometry, BRepBuilderEdgeGeometry)

  BRepBuilderArcEdgeGeometry(BRepBuilderArcEdgeGeometry const&) = default;
  BRepBuilderArcEdgeGeometry& operator=(BRepBuilderArcEdgeGeometry const& other);
  Owner<BRepBuilderArcEdgeGeometry> copy() const { return Owner<BRepBuilderArcEdgeGeometry>(copyVirtual()); }

 private:
  friend BRepBuilderEdgeGeometry;
  explicit BRepBuilderArcEdgeGeometry(GArc const& arc) : m_arc(arc) {}

  BRepBuilderArcEdgeGeometry* copyVirtual() const override { return new BRepBuilderArcEdgeGeometry(*this); }
  BRepBuilderEdgeGeomType::Enum getEdgeGeomType_() const override { return BRepBuilderEdgeGeomType::ArcEdge; }
  GCurve const* getGCurve_() const override { return &*m_arc; }

  std::optional<GArc> m_arc;  // never empty: assignment puts a copy in its place
};

class BRepBuilderGenericCurveEdgeGeometry : public BRepBuilderEdgeGeometry {
  A_RUNTIME(BRepBuilderGenericCurveEdgeGeometry, BRepBuilderEdgeGeometry)

  BRepBuilderGenericCurveEdgeGeometry(BRepBuilderGenericCurveEdgeGeometry const& other);

 private:
  friend BRepBuilderEdgeGeometry;
  explicit BRepBuilderGenericCurveEdgeGeometry(GCurve const& curve);
  void constructor_(GCurve const& curve);
  void constructor_(BRepBuilderGenericCurveEdgeGeometry const& other);

  BRepBuilderGenericCurveEdgeGeometry* copyVirtual() const override {
    return new BRepBuilderGenericCurveEdgeGeometry(*this);
  }
  BRepBuilderEdgeGeomType::Enum getEdgeGeomType_() const override { return BRepBuilderEdgeGeomType::GenericCurveEdge; }
  GCurve const* getGCurve_() const override { return m_pCurve.get(); }

  Owner<GCurve> m_pCurve;
};
