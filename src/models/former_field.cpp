#include "models/former_field.h"

#include "models/record_codec.h"

template <>
struct Codec<FormerField> {
    static FormerField blank() { return {}; }
    static constexpr auto fields =
        std::tuple(field("until", &FormerField::until, ElementKey), field("field", &FormerField::field, ElementKey),
                   field("was", &FormerField::was, Mentions));
};
TL_CODEC(FormerField)
