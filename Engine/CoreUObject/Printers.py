"""Lets gdb show names, texts, containers and object pointers by their values.

The printers only read memory and never call the program, so they also work in a core file. They need full debug information, which the
preset "debug" gives.
"""

import itertools
import re

import gdb
import gdb.printing

# An editor talks to gdb through a machine interface, and unfolds the object behind a pointer. In a terminal, one line must do.
with open("/proc/self/cmdline") as command_line:
    IS_IN_EDITOR = re.search(r"-i(nterpreter)?[=\0](mi|dap)", command_line.read()) is not None

NAME_SIZE = 1024


class Text:
    """Shows characters in quotes."""

    def __init__(self, text):
        self.text = text

    def to_string(self):
        return self.text

    def display_hint(self):
        return "string"


class Plain:
    """Shows another value, or a remark, as it stands."""

    def __init__(self, value):
        self.value = value

    def to_string(self):
        return self.value


class Container:
    """Shows the kind and the number of elements, then the elements. A map lists its keys and values in turn."""

    def __init__(self, kind, num, elements):
        self.kind, self.num, self.elements = kind, num, elements

    def to_string(self):
        return f"{self.kind} of {self.num}"

    def children(self):
        return ((f"[{index}]", element) for index, element in enumerate(self.elements))

    def display_hint(self):
        return "map" if "Map" in self.kind else "array"


class ObjectPointer:
    """Shows the address, the class and the path of an object."""

    def __init__(self, pointer):
        self.pointer = pointer

    def to_string(self):
        return f"{int(self.pointer):#x} {object_text(self.pointer)}" if self.pointer else "nullptr"

    def children(self):
        return [("object", self.pointer.dereference())] if IS_IN_EDITOR and self.pointer else []


def members(value):
    return [field.name for field in value.type.fields()]


def array_data(array):
    """Returns a pointer to the first element, wherever the allocator keeps it."""
    element = array.type.strip_typedefs().template_argument(0).pointer()
    allocator = array["AllocatorInstance"]
    if "Secondary" in members(allocator) and allocator["Secondary"]["Data"]:
        allocator = allocator["Secondary"]
    return allocator["Data"] if "Data" in members(allocator) else allocator["Inline"].address.reinterpret_cast(element)


def check(is_valid):
    """Stops a printer whose value makes no sense, such as that of a variable before its constructor has run."""
    if not is_valid:
        raise gdb.MemoryError


def print_array(array):
    num, data = int(array["ArrayNum"]), array_data(array)
    check(0 <= num <= array["ArrayMax"])
    return Container("TArray", num, (data[index] for index in range(num)))


def print_string(string):
    num, data = int(string["Data"]["ArrayNum"]), array_data(string["Data"])
    check(0 <= num <= string["Data"]["ArrayMax"])
    return Text(data.lazy_string("UTF-16LE", num - 1) if num > 1 else "")


def set_elements(container):
    """Returns the number of elements, and the elements in the order in which the program walks them."""
    slots = container["Slots"]
    num_slots, num_free = int(slots["NumSlots"]), int(slots["NumFree"])
    check(0 <= num_free <= num_slots <= slots["MaxSlots"])
    data = slots["Slots"].reinterpret_cast(gdb.lookup_type(f"{container.type.strip_typedefs().name}::FSlot").pointer())
    used = (data[index] for index in range(num_slots) if data[index]["Link"]["Next"] >= -1)
    return num_slots - num_free, (slot["Value"] for slot in used)


def print_set(container):
    return Container("TSet", *set_elements(container))


def print_map(container):
    num, pairs = set_elements(container["Pairs"])
    return Container("TMap", num, itertools.chain.from_iterable((pair["Key"], pair["Value"]) for pair in pairs))


def name_text(name):
    """Returns a name as the program writes it, with its number."""
    table = gdb.lookup_static_symbol("(anonymous namespace)::NameTableHolder").value()["Table"]
    block_bits, place = int(table["BlockBits"]), int(name["DisplayIndex"])
    block = table["Blocks"][place >> block_bits]["_M_b"]["_M_p"]
    start = block + (place & (1 << block_bits) - 1) * int(table["Stride"])
    entry = start.reinterpret_cast(gdb.lookup_type("(anonymous namespace)::FNameEntry").pointer())
    length, number = int(entry["Length"]), int(name["Number"])
    check(length < NAME_SIZE)
    text = entry["Text"][0].address.string("UTF-16LE", "replace", length)
    return f"{text}_{number - 1}" if number else text


def print_text(text):
    if not text["Data"]:
        return Text("")
    data = text["Data"].cast(text["Data"].dynamic_type).dereference()
    kind = data.type.strip_typedefs().name
    if kind == "FPlainText":
        return print_string(data["Text"])
    if kind == "FLocalizedText":
        return print_string(data["Source"])
    check(kind != "FTextData")
    latest = data["Latest"]["_M_b"]["_M_p"]
    return print_string(latest["Text"]) if latest else Plain("<a text that nothing has read yet>")


def path_text(names):
    """Joins names to the path Package.Asset:Object.Subobject."""
    return ".".join(names[:2]) + "".join((".", ":")[index == 0] + name for index, name in enumerate(names[2:]))


def object_text(pointer):
    """Returns the class and the path of an object."""
    base = gdb.lookup_type("UObjectBase").pointer()
    try:
        current = pointer.reinterpret_cast(base)
        class_name = name_text(current["ClassPrivate"].reinterpret_cast(base)["NamePrivate"])
        names = []
        while current:
            names.insert(0, name_text(current["NamePrivate"]))
            current = current["OuterPrivate"].reinterpret_cast(base)
        return f"{class_name} {path_text(names)}"
    except gdb.MemoryError:
        return "<not a valid object>"


def print_weak_pointer(weak):
    index, serial = int(weak["ObjectIndex"]), int(weak["ObjectSerialNumber"])
    if serial == 0:
        return Plain("nullptr")
    objects = gdb.lookup_global_symbol("GUObjectArray").value()
    chunk_size = int(objects["ChunkSize"])
    item = objects["Chunks"][index // chunk_size]["Items"][index % chunk_size]
    if item["SerialNumber"]["_M_i"] != serial:
        return Plain("<destroyed>")
    return ObjectPointer(item["Object"].reinterpret_cast(weak.type.strip_typedefs().template_argument(0).pointer()))


def print_soft_pointer(soft):
    path = soft["Ptr"]["ObjectID"]
    asset = path["AssetPath"]
    text = path_text([name_text(asset["PackageName"]), name_text(asset["AssetName"])])
    length = int(path["SubPathString"]["Data"]["ArrayNum"])
    return Text(f"{text}:{array_data(path['SubPathString']['Data']).string('UTF-16LE', 'replace', length - 1)}" if length > 1 else text)


PRINTERS = {
    "FName": lambda name: Text(name_text(name)),
    "FString": print_string,
    "FText": print_text,
    "TArray": print_array,
    "TEnumAsByte": lambda byte: Plain(byte["Value"].cast(byte.type.strip_typedefs().template_argument(0))),
    "TMap": print_map,
    "TMultiMap": print_map,
    "TObjectPtr": lambda pointer: ObjectPointer(pointer["Object"]),
    "TSet": print_set,
    "TSoftClassPtr": print_soft_pointer,
    "TSoftObjectPtr": print_soft_pointer,
    "TSubclassOf": lambda pointer: ObjectPointer(pointer["Class"]),
    "TWeakObjectPtr": print_weak_pointer,
}


def is_object(type):
    """Returns whether a class derives from that of all objects."""
    while type.name != "UObjectBase":
        fields = type.fields() if type.code == gdb.TYPE_CODE_STRUCT else []
        if not fields or not fields[0].is_base_class:
            return False
        type = fields[0].type.strip_typedefs()
    return True


class Printers(gdb.printing.PrettyPrinter):
    """Finds the printer of a value. Without one, gdb lists the members."""

    def __call__(self, value):
        type = value.type.strip_typedefs().unqualified()
        if type.code == gdb.TYPE_CODE_PTR:
            return ObjectPointer(value) if is_object(type.target().strip_typedefs().unqualified()) else None
        kind = (type.name or "").split("<")[0]
        if kind not in PRINTERS:
            return None
        try:
            return PRINTERS[kind](value)
        except gdb.MemoryError:
            return Plain(f"<not a valid {kind}>")


gdb.printing.register_pretty_printer(None, Printers("Tessellaris"), replace=True)
