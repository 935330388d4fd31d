// Angles and other periodic parameters.
#pragma once

// The same angle in [0, TWO_PI).
double intoTurn(double angle);

// Adds the fewest whole periods that bring the value into the closed window of one period about the centre; a value in
// it, at either end too, comes back unchanged. *periodsAdded is signed. *ambiguous: within 1e-9 of a window end. A
// period that is not positive or a value that is not finite: unchanged and ambiguous.
double putInRange(double value, double centre, double period, int* periodsAdded = nullptr, bool* ambiguous = nullptr);

// Whether the angle lies on the stretch that runs counter-clockwise from a to b, widened by tol, modulo a turn. b below
// a wraps; b a full turn beyond a holds everything.
bool angleBetween(double a, double b, double angle, double tol);
