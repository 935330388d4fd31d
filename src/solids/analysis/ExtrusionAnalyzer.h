// Finds out how far a solid is an extrusion.
#pragma once

class ExtrusionAnalyzer {
 public:
  enum ExtrusionAnalyzerCreateOutcome : int {
    EACOSuccess = 0,
    EACONotTransverse,  // the direction lies in the plane
    EACOConstructionFailed,
    EACOAnalysisFailed,
  };
};
