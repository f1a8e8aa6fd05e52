// The set of properties that one develop run works with: what the request asked for, the layered settings of the
// picture and the values computed from them. Steps read everything here.
#pragma once

#include "property/property_container.h"
#include "run/run_values.h"

class CZelPropertyServer : public ICZelPropertyContainer {
 public:
  CZelPropertyServer() : ICZelPropertyContainer(kZelObjectType_PropertyServer) {}

  zel::RunValues values;
  zel::RunProgress reports;
};
