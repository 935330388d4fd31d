// Linear systems, root finders, quadrature and fits.
#pragma once

#include "basalt/containers/VecAccessor.h"
#include "basalt/solvers/BracketedRoot.h"
#include "basalt/solvers/Fitting.h"
#include "basalt/solvers/Interpolation.h"
#include "basalt/solvers/Matrix.h"
#include "basalt/solvers/NelderMeadSimplexMethod.h"
#include "basalt/solvers/NewtonSolver.h"
#include "basalt/solvers/Quadrature.h"
#include "basalt/solvers/Roots.h"
