#pragma once

#include <concepts>
#include <functional>
#include <memory>
#include <utility>

namespace platform {

/// A `std::function` for callables that can only be moved, such as a lambda that holds a reply.
template <class Signature>
class UniqueFunction;

template <class Result, class... Argument>
class UniqueFunction<Result(Argument...)> {
 public:
  UniqueFunction() = default;

  template <class F>
    requires(!std::same_as<F, UniqueFunction> && std::is_invocable_r_v<Result, F&, Argument...>)
  UniqueFunction(F function) : callable_{std::make_unique<Holder<F>>(std::move(function))} {}

  Result operator()(Argument... arguments) const { return callable_->call(std::forward<Argument>(arguments)...); }
  explicit operator bool() const { return callable_ != nullptr; }

 private:
  struct Callable {
    virtual ~Callable() = default;
    virtual Result call(Argument...) = 0;
  };

  template <class F>
  struct Holder final : Callable {
    explicit Holder(F held) : function(std::move(held)) {}
    Result call(Argument... arguments) override {
      return static_cast<Result>(std::invoke(function, std::forward<Argument>(arguments)...));
    }
    F function;
  };

  std::unique_ptr<Callable> callable_;
};

/// Returns a handler that holds its owner weakly: `handler(owner, arguments...)` runs only while the owner exists.
///
///     timer_ = Timer{5s, queue_, weakly(weak_from_this(), &Engine::agePeers)};
template <class Owner, class Handler>
auto weakly(std::weak_ptr<Owner> owner, Handler handler) {
  return [owner = std::move(owner), handler = std::move(handler)](auto&&... arguments) mutable {
    if (const auto held = owner.lock()) std::invoke(handler, *held, std::forward<decltype(arguments)>(arguments)...);
  };
}

}  // namespace platform
