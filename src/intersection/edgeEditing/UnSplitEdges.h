// Cut edges put together again.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class GBRep;
class GeomGenerator;

class unSplitAllEdgesPreviouslySplitWithSplitToTopologicallyEquivalentEdgesOptions {
 public:
  bool getReturnErrorForUnexpectedCases() const { return m_returnErrorForUnexpectedCases; }
  // Returns the object itself, so the call can be chained.
  unSplitAllEdgesPreviouslySplitWithSplitToTopologicallyEquivalentEdgesOptions& setReturnErrorsForUnexpectedCases(
      bool value) {
    m_returnErrorForUnexpectedCases = value;
    return *this;
  }

 private:
  // False here differs from passing no options at all: a null pointer makes unexpected cases
  // errors, while a default-constructed object has the flag off until the setter turns it on.
  bool m_returnErrorForUnexpectedCases = false;
};

// Undoes splitToTopologicallyEquivalentEdges in all bodies. Without options, unexpected cases are errors.
Err unSplitAllEdgesPreviouslySplitWithSplitToTopologicallyEquivalentEdges(
    GeomGenerator* generator, Arr<GBRep*> const& breps,
    unSplitAllEdgesPreviouslySplitWithSplitToTopologicallyEquivalentEdgesOptions const* options = nullptr);
