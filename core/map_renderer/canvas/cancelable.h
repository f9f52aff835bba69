#pragma once

namespace Vorl_runtimecore::Map_renderer {

// Long drawing asks this now and then, on any thread, whether its result is still wanted.
class Cancelable {
public:
    virtual bool canceled() const = 0;

protected:
    ~Cancelable() = default;
};

} // namespace Vorl_runtimecore::Map_renderer
