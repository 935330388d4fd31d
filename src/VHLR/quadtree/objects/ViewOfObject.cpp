#include "VHLR/quadtree/objects/ViewOfObject.h"

#include "basalt/Vectors.h"

SilhouetteViewInfo getSilhouetteViewInfo(ObjectBaseVHLR const& object, bool perspective, bool convexOnly) {
  Trf const toModel = object.getInverseViewTrf();
  XYZ view;
  if (perspective) {
    view = toModel.t;  // the eye is the origin of the view
  } else {
    view = vecGetBasis(2);
    toModel.transformVector(view);
    (void)view.unit();  // a flattened view has no direction
  }
  return SilhouetteViewInfo(view, perspective ? ProjectionPerspective : ProjectionParallel, convexOnly,
                            /*viewDependentDetail=*/false, /*cachePushedSilhouettes=*/false,
                            /*minDisplayDistance=*/2.0);
}
