// Finds out how far a solid is an extrusion.
#pragma once

#include <memory>

#include "basalt/Containers.h"
#include "basalt/Geometry.h"

class ExtrusionAnalysis;
class GFace;
class Geometry;
class Plane;

struct ExtrusionAnalyzerFaceAlignment {
  enum Enum : int {
    FullyAligned = 0,  // a cap, or a wall on the outline of the extrusion
    PartiallyAligned,  // a wall that stands partly on the outline and partly inside it
    Unaligned,
  };
};

// Looks at a solid as an extrusion from a plane along a direction, which need not be square to the plane nor of unit length:
// the base is the shadow of the solid on the plane, and the solid lies between the base moved by the start parameter times
// the direction and the base moved by the end parameter times the direction.
//
// The solid stays the caller's; the face alignments are those of its faces, so it must live when they are asked for. Copies
// share the finished analysis.
class ExtrusionAnalyzer : public ReferenceableClass {
 public:
  enum ExtrusionAnalyzerCreateOutcome : int {
    EACOSuccess = 0,
    EACONotTransverse,  // the direction lies in the plane
    EACOConstructionFailed,
    EACOAnalysisFailed,
  };

  // Empty unless the outcome is a success.
  static Owner<ExtrusionAnalyzer> create(Geometry const* solidGeometry, Plane const* plane, XYZ direction,
                                         ExtrusionAnalyzerCreateOutcome* outcome);
  // Throws instead.
  static Owner<ExtrusionAnalyzer> createForAPI(Geometry const* solidGeometry, Plane const* plane, XYZ direction);

  // One entry for each active face of the solid.
  crs::Map<GFace const*, ExtrusionAnalyzerFaceAlignment::Enum> calculateFaceAlignment() const;
  // Planar, with one loop; its normal points to the side of the direction. It belongs to the analyzer and its copies.
  GFace* getExtrusionBase() const;
  XYZ getExtrusionDirection() const;
  double getStartParameter() const;
  double getEndParameter() const;  // greater than the start, whatever the direction

 private:
  explicit ExtrusionAnalyzer(std::shared_ptr<ExtrusionAnalysis const> analysis) : m_analysis(std::move(analysis)) {}

  static Owner<ExtrusionAnalyzer> create_(Geometry const* solidGeometry, Plane const* plane, XYZ direction,
                                          ExtrusionAnalyzerCreateOutcome* outcome);
  static Owner<ExtrusionAnalyzer> createForAPI_(Geometry const* solidGeometry, Plane const* plane, XYZ direction);
  crs::Map<GFace const*, ExtrusionAnalyzerFaceAlignment::Enum> calculateFaceAlignment_() const;
  GFace* getExtrusionBase_() const;
  XYZ getExtrusionDirection_() const;
  double getStartParameter_() const;
  double getEndParameter_() const;

  std::shared_ptr<ExtrusionAnalysis const> m_analysis;
};
