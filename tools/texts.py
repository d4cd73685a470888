#!/usr/bin/env python3
"""The texts that the code shows to people, and what the translation tables lack.

    tools/texts.py                  lists every text, as JSON
    tools/texts.py missing CODE     lists those without a translation, as a table to fill in
    tools/texts.py add CODE FILE    puts the translations of such a table into assets/l10n/CODE.json
    tools/texts.py check            tells of each table what it lacks, what is wrong and what nobody uses

Found are the texts in quotes in calls of tr, trn and trLabel and in TL_TEXT(...).
`check` fails when a text lacks its translation, and for a placeholder that the English text hasn't, or lacks.
"""
import json
import re
import sys
from pathlib import Path

ROOT = Path(__file__).resolve().parent.parent
TABLES = ROOT / "assets" / "l10n"

# Which arguments of a call are texts.
CALLS = {"tr": {0}, "trn": {1, 2}, "trLabel": {0}, "TL_TEXT": {0}}
TOKEN = re.compile(
    r'''//[^\n]*|/\*.*?\*/'''
    r'''|(?:u8|u|U|L)?R"(?P<mark>[^()\s]*)\((?P<raw>.*?)\)(?P=mark)"'''
    r'''|(?:u8|u|U|L)?"(?P<text>(?:[^"\\\n]|\\.)*)"(?:_s\b|_qs\b)?'''
    r"""|(?<![0-9a-fA-F])'(?:[^'\\]|\\.)+'"""
    r'''|(?P<name>\b[A-Za-z_]\w*)|(?P<sign>[()\[\]{},;?:])|\S''', re.S)
ESCAPE = re.compile(r"\\(u[0-9a-fA-F]{4}|U[0-9a-fA-F]{8}|x[0-9a-fA-F]+|[0-7]{1,3}|\r?\n|.)", re.S)
LETTERS = {"n": "\n", "t": "\t", "r": "\r", "0": "\0"}


def unescaped(text):
    def one(match):
        code = match[1]
        if code[0] in "uUx" and len(code) > 1:
            return chr(int(code[1:], 16))
        return LETTERS.get(code, code.strip("\r\n"))
    return ESCAPE.sub(one, text)


def tokens(code):
    """Pairs of kind and value; neighbouring literals count as one."""
    result = []
    for match in TOKEN.finditer(code):
        if match[0].startswith(("//", "/*")):
            continue
        if match["raw"] is not None or match["text"] is not None:
            text = match["raw"] if match["raw"] is not None else unescaped(match["text"])
            if result and result[-1][0] == "text":
                text = result.pop()[1] + text
            result.append(("text", text))
        else:
            result.append(("name" if match["name"] else "sign", match[0]))
    return result


def texts_of_call(found, at, wanted):
    """The literals in the wanted arguments of the call whose bracket opens at `at`."""
    argument, brackets = 0, []
    for i in range(at, len(found)):
        kind, value = found[i]
        if kind == "text":
            # Within another call it is that call's business, but for those that only make a string of it.
            if argument in wanted and all(brackets[1:]):
                yield value
        elif value in ("(", "[", "{"):
            before = found[i - 1][1]
            is_call = value != "(" or found[i - 1][0] == "name" and before != "return"
            brackets.append(not is_call or before in ("QString", "QStringLiteral", "QLatin1String"))
        elif value in (")", "]", "}"):
            brackets.pop()
            if not brackets:
                return
        elif value == "," and len(brackets) == 1:
            argument += 1


def texts_of(code):
    found = tokens(code)
    for i in range(len(found) - 1):
        if found[i][0] == "name" and found[i][1] in CALLS and found[i + 1] == ("sign", "("):
            for text in texts_of_call(found, i + 1, CALLS[found[i][1]]):
                yield from text.split(" · ") if found[i][1] == "trLabel" else [text]


def all_texts():
    files = [path for path in (ROOT / "src").rglob("*") if path.suffix in (".cpp", ".h")]
    return sorted({text for path in files for text in texts_of(path.read_text("utf-8")) if re.search(r"[^\W\d]", text)})


def table_of(code):
    path = TABLES / f"{code}.json"
    return json.loads(path.read_text("utf-8")) if path.exists() else {}


def placeholders(text):
    return set(re.findall(r"\{\w+\}", text))


def wrong_in(table):
    return [text for text, translation in table.items() if translation.strip() and placeholders(text) != placeholders(translation)]


def show(value):
    print(json.dumps(value, ensure_ascii=False, indent=1))


def add(code, file):
    table = table_of(code) | {k: v for k, v in json.loads(Path(file).read_text("utf-8")).items() if v.strip()}
    if wrong := wrong_in(table):
        sys.exit("Placeholders differ:\n" + "\n".join(wrong))
    text = json.dumps(table, ensure_ascii=False, indent=1, sort_keys=True)
    (TABLES / f"{code}.json").write_text(text + "\n", "utf-8")


def check():
    texts, failed = all_texts(), False
    for path in sorted(TABLES.glob("*.json")):
        table = table_of(path.stem)
        lacking = [text for text in texts if not table.get(text, "").strip()]
        unused = set(table) - set(texts)
        wrong = wrong_in(table)
        print(f"{path.stem}: {len(texts) - len(lacking)} of {len(texts)} texts, {len(unused)} unused, {len(wrong)} wrong")
        for text in lacking:
            print(f"  no translation: {text!r}")
        for text in wrong:
            print(f"  placeholders differ: {text!r}")
        failed = failed or bool(lacking or wrong)
    sys.exit(failed)


def main(arguments):
    match arguments:
        case []:
            show(all_texts())
        case ["missing", code]:
            table = table_of(code)
            show({text: "" for text in all_texts() if not table.get(text, "").strip()})
        case ["add", code, file]:
            add(code, file)
        case ["check"]:
            check()
        case _:
            sys.exit(__doc__)


if __name__ == "__main__":
    main(sys.argv[1:])
