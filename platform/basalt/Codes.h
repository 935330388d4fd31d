// Result codes and the constants that every layer shares.
#pragma once

// 0 is success, anything else a failure. Callers compare numbers; one number may serve several meanings. Who means to go
// on after a failure casts the result to void.
enum [[nodiscard]] Err : int{
    ERR_SUCCESS = 0,        ERR_FAILURE = 1,      ERR_BAD_ARGUMENTS = 5,   ERR_SINGULAR = 6,
    ERR_NOT_APPLICABLE = 7, ERR_CANCELLED = 84,   ERR_PARALLEL = 2,        ERR_TOO_SHORT = 9,
    ERR_NONE_FOUND = 11,    ERR_REFUSED = 12,     ERR_ALREADY = 13,        ERR_INVALID_RESULT = 14,
    ERR_ON_BOUNDARY = 15,   ERR_NO_CURVE = 17,    ERR_ALL_REMOVED = 19,    ERR_GAP = 20,
    ERR_NOT_PLANAR = 22,    ERR_TOPOLOGY = 25,    ERR_FALLBACK_HIT = 26,   ERR_OUTSIDE = 27,
    ERR_NO_TARGET = 28,     ERR_SIDE_FACE = 29,   ERR_AMBIGUOUS = 30,      ERR_STEP_TOO_SMALL = 40,
    ERR_TRIANGULATION = 41, ERR_STOPPED = 42,     ERR_JUST_OUTSIDE = 46,   ERR_CLOSED_SWEEP = 48,
    ERR_TOO_LARGE = 55,     ERR_NESTED_LOOP = 66, ERR_LEFT_WINDOW = 83,    ERR_UNSUPPORTED = 87,
    ERR_ISOLINE = 97,       ERR_CUT_FACE = 102,   ERR_OUT_OF_EXTENT = 104, ERR_NO_SINGLE_POINT = 109,
    ERR_FAR_POINT = 113,    ERR_OFF_CURVE = 131};

constexpr double DOUBLE_EPS = 1e-9;    // the universal zero: lengths, parameters, angles
constexpr double UNSET_DOUBLE = 1e30;  // no value, no limit; "is set" tests use |x| < 5e29
constexpr double MAX_LENGTH = 30000;   // feet, the model unit: the largest valid length and design size

// Exactly these digits, never M_PI: periods and angles are compared with them for equality.
constexpr double PI = 3.14159265358979;
constexpr double TWO_PI = 6.28318530717958;
constexpr double HALF_PI = 1.570796326794895;
constexpr double TENTH_DEGREE = 0.0017453292519943279;
