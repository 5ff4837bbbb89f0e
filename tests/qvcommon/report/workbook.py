"""Tells what another program reads in a workbook: each sheet's texts, merged cells, widths and colours."""
import sys


def old(path):
    import xlrd

    book = xlrd.open_workbook(path, formatting_info=True)
    for sheet in book.sheets():
        print("sheet", sheet.name)
        covered = {(row, column) for top, bottom, left, right in sheet.merged_cells
                   for row in range(top, bottom) for column in range(left, right) if (row, column) != (top, left)}
        for row in range(sheet.nrows):
            cells = []
            for column in range(sheet.ncols):
                if (row, column) in covered:
                    cells.append("")
                    continue
                look = book.xf_list[sheet.cell_xf_index(row, column)]
                colour = book.colour_map.get(look.background.pattern_colour_index)
                filled = look.background.fill_pattern == 1
                cells.append(describe(sheet.cell_value(row, column), book.font_list[look.font_index].bold,
                                      "%02X%02X%02X" % colour if filled else "", look.border.top_line_style))
            print("|".join(cells))
        print("merged", sorted((a, b - 1, c, d - 1) for a, b, c, d in sheet.merged_cells))


def new(path):
    import openpyxl

    book = openpyxl.load_workbook(path)
    for sheet in book.worksheets:
        print("sheet", sheet.title)
        for row in sheet.iter_rows():
            print("|".join("" if isinstance(cell, openpyxl.cell.MergedCell) else
                           describe(cell.value or "", cell.font.bold,
                                    cell.fill.fgColor.rgb[2:] if cell.fill.fill_type == "solid" else "",
                                    cell.border.top.style is not None) for cell in row))
        print("merged", sorted((r.min_row - 1, r.max_row - 1, r.min_col - 1, r.max_col - 1)
                               for r in sheet.merged_cells.ranges))


def describe(text, bold, colour, top):
    return str(text) + ("*" if bold else "") + ("#" + colour if colour else "") + ("^" if top else "")


sys.stdout.reconfigure(encoding="utf-8")
old(sys.argv[1]) if sys.argv[1].endswith(".xls") else new(sys.argv[1])
