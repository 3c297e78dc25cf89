"""How a part of the sandbox behaves today."""


def usual(table):
    return {name: values[0] for name, values in table.items()}


def change(switches, table, changes):
    """`table` has the values of each switch, the usual one first; any text or number where it stands alone."""
    for name, value in changes.items():
        values = table.get(name, ())
        if value not in values and not (len(values) == 1 and isinstance(value, type(values[0]))):
            raise ValueError(f"{name} cannot be {value!r}")
    switches.update(changes)
