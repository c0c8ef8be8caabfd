"""What a program says when it is called without what it wants."""
import sys


def wants(document, arguments):
    """Ends the program with the first line of its document when fewer arguments are given."""
    if len(sys.argv) <= arguments:
        sys.exit("Usage: " + document.strip().split("\n")[0])
