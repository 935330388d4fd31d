#pragma once

// How far apart (u, v) coordinates are that strips tell from each other.
constexpr double STRIP_TOL = 5e-5;
