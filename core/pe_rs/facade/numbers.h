#pragma once

namespace VORL_Kartix_PE {

// Receives one result of the engine.
template <class T>
struct PeNumber {
    T val{};

    // What the engine writes to; null, for a result that is not wanted, stays null.
    static T* slot(PeNumber* number) { return number ? &number->val : nullptr; }
};

using PeDouble = PeNumber<double>;
using PeInteger = PeNumber<int>;

} // namespace VORL_Kartix_PE
