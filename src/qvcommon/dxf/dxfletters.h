// Letters of drawings, in an old code page or in Unicode, become letters of the program.
#pragma once

#include <string>
#include <string_view>

namespace qv {

class DxfLetters
{
public:
    void SetUtf8() { isUtf8_ = true; }
    // As the header of the drawing names it. Unknown ones are read like ours: in Poland they mostly hold it.
    void SetCodePage(std::string_view name);

    // What the code page of the program lacks is written as near as can be ("m2"), or becomes "?".
    std::string Decode(std::string_view text) const;

private:
    bool isUtf8_ = false;
    bool isDosPage_ = false;
};

} // namespace qv
