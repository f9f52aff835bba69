#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

namespace Vorl_runtimecore::Data_sources::Shape_file {

// A Text_decoder turns the texts of an attribute table into UTF-8.
class Text_decoder {
public:
    // `code_page` is what the .cpg file says, such as "UTF-8" or "1252". Without one, or with one
    // that is unknown and so reported, the language byte of the table's header decides. With
    // neither, a text that is no UTF-8 is Western European.
    Text_decoder(std::string_view code_page, std::uint8_t language_driver);

    // Bytes that the code page lacks become U+FFFD.
    std::string decode(std::string_view text) const;

private:
    using Converter = std::shared_ptr<void>; // an iconv_t

    Converter converter_;
    Converter first_guess_; // only when nothing is declared
};

} // namespace Vorl_runtimecore::Data_sources::Shape_file
