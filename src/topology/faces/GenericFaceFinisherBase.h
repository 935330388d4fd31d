// What a host does to the faces that an operation has made.
#pragma once

#include "basalt/Objects.h"

class Element;
class Face;
class Geometry;

class GenericFaceFinisherBase : public AObject {
 public:
  GenericFaceFinisherBase(GenericFaceFinisherBase const&) = default;
  GenericFaceFinisherBase& operator=(GenericFaceFinisherBase const&) = default;

  virtual void finishFace(Element* element, Geometry* geom, Face* face) const = 0;
  virtual GenericFaceFinisherBase* clone() const = 0;  // the caller's

 protected:
  GenericFaceFinisherBase() = default;
};

// Leaves the faces as they are.
class DummyFaceFinisher : public GenericFaceFinisherBase {
 public:
  explicit DummyFaceFinisher(int value) : m_value(value) {}
  void finishFace(Element*, Geometry*, Face*) const override {}
  DummyFaceFinisher* clone() const override { return new DummyFaceFinisher(*this); }

 private:
  [[maybe_unused]] int m_value;
};
