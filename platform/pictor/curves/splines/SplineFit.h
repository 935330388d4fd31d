// Nodes of a Hermite spline that follows a function.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class SplineApproximatorHelper;

class SplineFit {
 public:
  explicit SplineFit(SplineApproximatorHelper& helper);

  // Starts from the helper's initial parameters and halves each span that the helper calls bad. ERR_BAD_ARGUMENTS for
  // unusable parameters, ERR_SINGULAR when the function answers so, ERR_FAILURE for all else.
  Err run();

  Err getFcnErr() const { return m_fcnErr; }  // the function's own error
  bool isPeriodic() const { return m_periodic; }
  void getNodes(Arr<double>* params, Arr<double[3]>* pnts, Arr<double[3]>* derivs) const;

 private:
  struct Node {
    double t;
    double pnt[3], deriv[3];
    bool settled = false;  // the span from here to the next node is good enough
  };

  Err addNode(double t, Arr<Node>* nodes);
  Err halveBadSpans(bool* changed);
  Err checkSpan(int i, bool* bad);
  Err acceptUnsettledSpans();
  Err checkPeriodicity();
  Err failWith(Err fcnErr);

  SplineApproximatorHelper& m_helper;
  Arr<Node> m_nodes;
  bool m_periodic = false;
  Err m_fcnErr = ERR_SUCCESS;
};
