// A class by the name of one of the module's. The module must not take this constructor for its own.
struct Plane {
  Plane();
  double a, b, c, d;
};

Plane::Plane() : a(0), b(0), c(1), d(0) {}

double getHeight() { return Plane().c; }
