// Handles of hosts as objects of the engine. What a handle is decides its class, so a wrong one never passes for
// another. Each is kept while a call works on it: a host may let its windows work in a progress callback, and the user
// closes the photo there.
#pragma once

#include <functional>

#include "core/object.h"
#include "imageserver/image_server.h"

namespace zel {

// An object of the class T, null, or something else.
template <class T>
struct Given {
  explicit Given(ZelHandle handle)
      : object(As<T>(ObjectOf(handle))), wrong(handle && !object), kept(ZelRef<T>::Retain(object)) {}
  T* object;
  bool wrong;
  ZelRef<T> kept;
};

// Calls an operation on the object behind a handle; 7 when it is of another kind.
template <class T, class Operation>
ZelError On(ZelHandle handle, Operation&& operation) {
  const Given<T> given(handle);
  return given.object ? operation(*given.object) : kZelError_NotSupported;
}

template <class Operation>
ZelError OnServer(ZelHandle handle, Operation&& operation) {
  return On<CZelImageServer>(handle, operation);
}

// Calls a function on a photo, or an operation of its retouching, with these arguments.
template <class... Parameters, class... Args>
ZelError Tell(ZelHandle imageServer, ZelError (*function)(PhotoState&, Parameters...), Args... args) {
  return OnServer(imageServer, [&](PhotoState& photo) { return function(photo, args...); });
}
template <class... Parameters, class... Args>
ZelError Tell(ZelHandle imageServer, ZelError (Retouching::*operation)(Parameters...), Args... args) {
  return OnServer(imageServer, [&](CZelImageServer& server) { return (server.retouching.*operation)(args...); });
}

// Gives the host the one reference that it owns from now on.
template <class T>
void HandOut(ZelRef<T>&& object, ZelHandle* out) {
  *out = HandleOf(object.Detach());
}

}  // namespace zel
