// Vertex lists as text: "0 1* 2(" names points, each with the marks of its vertex.
#pragma once

#include "core/editing/vertexlists.h"

#include <array>
#include <sstream>

// Reading and writing share this table, and its order is the order of the marks in the text: a
// vertex of point 0 with OuterContour and Gap becomes "0*+".
inline constexpr std::array<std::pair<char, VertexFlag>, 6> VertexMarks = {{{'*', VertexFlag::Gap},
                                                                            {'(', VertexFlag::ArcStart},
                                                                            {'+', VertexFlag::OuterContour},
                                                                            {'-', VertexFlag::Hole},
                                                                            {'a', VertexFlag::FirstEdge},
                                                                            {'b', VertexFlag::SecondEdge}}};

// A space goes before each vertex but the first: point 0 with Gap and point 1 with ArcStart give
// "0* 1(".
inline std::string TextOf(const qv::StoredVertices& list)
{
    std::string text;
    for (const VERTSTC& vertex : list) {
        text += (text.empty() ? "" : " ") + std::to_string(vertex.point);
        for (const auto& [mark, flag] : VertexMarks)
            if (vertex.flags.Has(flag))
                text += mark;
    }
    return text;
}

// stoul stops at the first character after the digits, so the marks do not disturb the number.
// They may stand in any order, but the number must come first: a word such as "*1" makes stoul
// throw.
inline qv::StoredVertices VerticesOf(const std::string& text)
{
    qv::StoredVertices list;
    std::istringstream words(text);
    for (std::string word; words >> word;) {
        list.push_back({static_cast<std::uint32_t>(std::stoul(word)), {}});
        for (const auto& [mark, flag] : VertexMarks)
            if (word.find(mark) != word.npos)
                list.back().flags |= flag;
    }
    return list;
}
