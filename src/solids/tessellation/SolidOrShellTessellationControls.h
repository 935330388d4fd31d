// How finely a solid or an open shell is cut into triangles.
#pragma once

#include "basalt/Containers.h"

// Lengths are in feet, angles in radians. A setter that refuses a value throws and leaves everything as it was.
class SolidOrShellTessellationControls {
 public:
  double getAccuracy() const { return m_accuracy; }
  double getMinExternalAngleBetweenTriangles() const { return m_minExternalAngleBetweenTriangles; }
  double getMinAngleInTriangle() const { return m_minAngleInTriangle; }
  double getLevelOfDetail() const { return m_levelOfDetail; }

  void setAccuracy(double accuracy);  // at least a millimetre, 1/304.8: with less, the tessellation throws
  void setMinExternalAngleBetweenTriangles(double minExternalAngleBetweenTriangles);
  void setMinAngleInTriangle(double minAngleInTriangle);  // less than 60 degrees; 0: any angle will do
  void setLevelOfDetail(double levelOfDetail);            // 0 to 1

  // Without a level of detail the accuracy alone decides how many points edges get.
  bool useLevelOfDetail() const { return isLevelOfDetailInRange(m_levelOfDetail); }
  void disableLevelOfDetail() { m_levelOfDetail = NO_LEVEL_OF_DETAIL; }

  static bool isMinAngleInTriangleInRange(double angle) { return angle >= 0 && angle < ANGLE_LIMIT; }
  static bool isLevelOfDetailInRange(double level) { return level >= 0 && level <= 1; }

  Owner<SolidOrShellTessellationControls> copy() const {
    return Owner<SolidOrShellTessellationControls>(new SolidOrShellTessellationControls(*this));
  }

 private:
  static constexpr double ANGLE_LIMIT = 1.0471975501965967;  // 60 degrees, less 1e-9
  static constexpr double NO_LEVEL_OF_DETAIL = -1;

  double m_accuracy = 0.041666666666666664;                         // half an inch
  double m_minExternalAngleBetweenTriangles = 0.34906585039886556;  // 20 degrees
  double m_minAngleInTriangle = 0.13962634015954623;                // 8 degrees
  double m_levelOfDetail = NO_LEVEL_OF_DETAIL;
};
