#!/usr/bin/env python3
"""A master server of somebody else, for looking at what a workstation makes of it. The project and its values come from
a running `plant serve`; the protocol, the numbers of the tags and the manners are its own.

    other_master.py PORT-OF-PLANT PORT PROJECT [--shift FROM BY] [--silent FROM TO] [--echo] [--host NAME] [--at IP]

--shift   all tags from number FROM on have numbers that are higher by BY
--silent  says nothing of the tags from FROM to TO
--echo    answers a write with the values just written, the flag of a save among them, and never takes one back
--host    calls itself NAME
--at      listens at one address of this machine, as another machine would
"""
import argparse, select, socket, struct, sys, threading

sys.dont_write_bytecode = True
from peer import CHANGES, PROJECT, SLICE, WRITE, Stream, frame, search

arguments = argparse.ArgumentParser()
arguments.add_argument('plant', type=int)
arguments.add_argument('port', type=int)
arguments.add_argument('project')
arguments.add_argument('--shift', type=int, nargs=2, default=(0, 0))
arguments.add_argument('--silent', type=int, nargs=2, default=(0, -1))
arguments.add_argument('--echo', action='store_true')
arguments.add_argument('--host', default='STRANGER')
arguments.add_argument('--at', default='127.0.0.1')
options = arguments.parse_args()


first, step = options.shift


def renumbered(payload, number):
    """The package with other numbers; the items that get none are left out."""
    count, text = struct.unpack_from('<ii', payload) if payload else (0, 0)
    kept = []
    for at in range(8, 8 + 19 * count, 19):
        tag, = struct.unpack_from('<i', payload, at + 3)
        new = tag if tag < 0 else number(tag)                      # -1 stands for a reference
        if new is not None:
            kept.append(payload[at:at + 3] + struct.pack('<i', new) + payload[at + 7:at + 19])
    return struct.pack('<ii', len(kept), text) + b''.join(kept) + payload[8 + 19 * count:]


def told(tag):
    return None if options.silent[0] <= tag <= options.silent[1] else tag + step * (tag >= first)


def meant(tag):
    return tag - step * (tag >= first + step)


def serve(workstation):
    plant = Stream(socket.create_connection(('127.0.0.1', options.plant)))
    here, written = Stream(workstation), b''
    try:
        while True:
            ready = select.select([here.sock, plant.sock], [], [])[0]
            if here.sock in ready:
                command, payload, at = here.read()
                if command == WRITE:
                    written, payload = payload, renumbered(payload, meant)
                    print('write', payload.hex(), flush=True)
                plant.send(command, payload, at)
            if plant.sock in ready:
                command, payload, at = plant.read()
                if command in (CHANGES, SLICE, WRITE):
                    payload = renumbered(payload, told)
                if command == WRITE and options.echo:
                    payload = written
                here.send(command, payload, at)
    except (EOFError, OSError):
        plant.sock.close()
        workstation.close()


def answer_searches():
    with socket.socket(type=socket.SOCK_DGRAM) as udp:
        udp.bind((options.at, options.port + 1))
        while True:
            _, sender = udp.recvfrom(1024)
            udp.sendto(search(options.port, options.host, options.project, 0), sender)


threading.Thread(target=answer_searches, daemon=True).start()
listener = socket.create_server((options.at, options.port))
while True:
    threading.Thread(target=serve, args=(listener.accept()[0],), daemon=True).start()
