#!/usr/bin/env python3
"""Plays the other end of the exchange for both programs, with nothing but the bytes of the protocol: a master server for
`plant watch`, workstations for `plant serve`. Every case runs by itself and all at once, since some only wait.

    peer.py PATH-OF-PLANT        prints what failed; exit code 1
"""
import os, random, re, resource, select, signal, socket, struct, subprocess, sys, tempfile, threading, time, traceback, zlib

PLANT = sys.argv[1]
NOON = 39522.5
IMAGE = bytes.fromhex('08445851 01 A9171500 0100 FF010000 0700 0000 0000 0000 1000 0000 0100 00 0400 44657631 0000'
                      '00000000 0000 AB171500 0100 FF010000 00 00 00 0000')
PROJECT, PING, CHANGES, READY, SLICE, WRITE = 1, 3, 4, 5, 6, 7
EMPTY = bytes(8)


def frame(command, payload=b'', at=NOON, size=None):
    head = struct.pack('<iid', command, len(payload) if size is None else size, at)
    return head + struct.pack('<I', zlib.crc32(head) ^ 0xFFFFFFFF) + payload


def item(fb, field, tag, value, at=NOON):
    return struct.pack('<HBid4s', fb, field, tag, at, value)


def package(*items):
    return struct.pack('<ii', len(items), 0) + b''.join(items)


def search(port, host, project, asks):
    fixed = lambda text, n: bytes([len(text)]) + text.encode().ljust(n, b'\0')
    return struct.pack('<BBii', 1, asks, 55, port) + fixed(host, 15) + bytes([asks, 0]) + fixed(project, 32)


class Stream:
    def __init__(self, sock):
        self.sock, self.begun = sock, time.monotonic()

    def take(self, n, limit=20):
        data = b''
        end = time.monotonic() + limit
        while len(data) < n:
            self.sock.settimeout(max(0.01, end - time.monotonic()))
            part = self.sock.recv(n - len(data))
            if not part:
                raise EOFError
            data += part
        return data

    def read(self, limit=20):
        head = self.take(20, limit)
        command, size, at, crc = struct.unpack('<iidI', head)
        assert crc == zlib.crc32(head[:16]) ^ 0xFFFFFFFF, head.hex()
        return command, self.take(size, limit), at

    def expect(self, command, payload=None, skip=None):
        got = self.read()
        while got[0] in (CHANGES, skip) and got[0] != command:      # may come in between
            got = self.read()
        assert got[0] == command and (payload is None or got[1] == payload), got
        return got[1]

    def send(self, *args, **kw):
        self.sock.sendall(frame(*args, **kw))

    def ends(self, limit):
        """Seconds until the other side hangs up, whatever it sends meanwhile."""
        start = time.monotonic()
        try:
            while True:
                self.read(start + limit - time.monotonic())
        except (EOFError, ConnectionResetError):
            return time.monotonic() - start


given = set()
giving = threading.Lock()


def free_port():
    """A TCP port with the UDP port above it, as the base port of a plant; below those that the system gives away."""
    while True:
        port = random.randrange(20000, 32000, 2)
        with giving, socket.socket() as tcp, socket.socket(type=socket.SOCK_DGRAM) as udp:
            if port in given:
                continue
            try:
                tcp.bind(('127.0.0.1', port))
                udp.bind(('127.0.0.1', port + 1))
                given.add(port)
                return port
            except OSError:
                pass


class Program:
    """The program under test, and the lines that it prints."""

    def __init__(self, *args):
        with giving:                               # a program that is just being started holds every open socket
            self.process = subprocess.Popen([PLANT, *args], stdin=subprocess.PIPE, stdout=subprocess.PIPE,
                                            stderr=subprocess.STDOUT)
        self.lines = []
        self.arrived = threading.Condition()
        threading.Thread(target=self.collect, daemon=True).start()

    def collect(self):
        for line in self.process.stdout:
            with self.arrived:
                self.lines.append(line.decode().rstrip())
                self.arrived.notify_all()

    def says(self, pattern, limit=90):
        end = time.monotonic() + limit
        with self.arrived:
            while not any(re.search(pattern, line) for line in self.lines):
                if not self.arrived.wait(max(0, end - time.monotonic())):
                    raise AssertionError(f'nothing like "{pattern}" in {self.lines}')

    def type(self, line):
        self.process.stdin.write(f'{line}\n'.encode())
        self.process.stdin.flush()

    def close(self):
        self.process.send_signal(signal.SIGTERM)
        assert self.process.wait(10) in (0, -signal.SIGTERM), self.lines
        assert not any('ERROR: AddressSanitizer' in line or 'runtime error' in line for line in self.lines), self.lines


class Side:
    """One side of the exchange, which is a program on a port. A failure shows what the program said."""

    def __enter__(self):
        return self

    def __exit__(self, failure, *_):
        if failure:
            print(time.monotonic(), self.port, '\n'.join(self.program.lines))
        self.program.close()


class Workstation(Side):
    """`plant watch` and the master server that it finds."""

    def __init__(self, **settings):
        self.port = free_port()
        self.listener = socket.create_server(('127.0.0.1', self.port))
        self.udp = socket.socket(type=socket.SOCK_DGRAM)
        self.udp.bind(('127.0.0.1', self.port + 1))
        self.folder = tempfile.TemporaryDirectory()
        values = {'DefaultPrj': 1, 'PartnerPort': self.port, 'SearchAddress': '127.0.0.1', **settings}
        with open(self.folder.name + '/machine.conf', 'w') as conf:
            conf.write('[SOFTWARE\\Velkor\\QMV\\Demo]\n' + ''.join(f'{k}={v}\n' for k, v in values.items()))
        self.program = Program('watch', '--settings', self.folder.name)

    def found(self):
        """Answers the search and takes the connection. On a loaded machine an answer may come too late for its search."""
        self.udp.settimeout(30)
        self.listener.settimeout(4)
        for _ in range(5):
            request, sender = self.udp.recvfrom(1024)
            host = request[11:11 + request[10]].decode()
            assert request == search(self.port, host, 'Demo', 1) and host == host.upper(), request.hex()
            self.udp.sendto(search(self.port, 'OTHER', 'Another plant', 0), sender)
            self.udp.sendto(search(self.port, host, 'DEMO', 0), sender)
            try:
                return Stream(self.listener.accept()[0])
            except TimeoutError:
                pass
        raise AssertionError('nobody connects')

    def connected(self, kind=b'\x02', values=EMPTY):
        link = self.found()
        link.expect(PROJECT, kind)
        link.send(PROJECT, IMAGE)
        for command in (SLICE, READY) if kind == b'\x02' else (READY, SLICE):
            link.expect(command, kind if command == READY else b'')
            link.send(command, values if command == SLICE else b'')
        return link


def a_workstation_connects_follows_and_writes():
    with Workstation() as w:
        link = w.found()
        first = link.take(21)
        assert first == bytes.fromhex('01000000 01000000 0000000000000000 54698926 02'), first.hex()
        answer = frame(PROJECT, IMAGE)
        assert answer[:20] == bytes.fromhex('01000000 3B000000 00000000504CE340 882D9569')
        for piece in answer[:7], answer[7:20], answer[20:]:
            link.sock.sendall(piece)
            time.sleep(0.05)
        assert link.take(20) == frame(SLICE)      # with the server's clock
        link.send(SLICE, EMPTY)
        link.expect(READY, b'\x02')
        link.send(READY, b'whatever')
        w.program.says('^connected')

        link.send(CHANGES, package(item(1, 11, 14, bytes(4))))
        w.program.says(r'12:00:00.000 Dev1.NotLink = False')
        link.sock.sendall(bytes.fromhex('04000000 1B000000 00000000504CE340 662BFD0B 01000000 00000000'
                                        '0100 0B 0E000000 00000000504CE340 01000000'))
        w.program.says(r'Dev1.NotLink = True')
        link.send(CHANGES)      # no package at all is an empty one
        link.send(CHANGES, package(item(0, 0, 1, b'\x01\0\0\0')))
        w.program.says('SYSTEM.SimPrj = True')

        w.program.type('Dev1.DevCmd = 3')       # whose value this server never tells
        sent = link.expect(WRITE)
        assert sent == package(item(1, 1, 6, b'\x03\0\0\0', struct.unpack('<d', sent[15:23])[0])), sent.hex()
        link.send(WRITE, package(item(1, 1, 6, b'\x03\0\0\0')))
        w.program.says('Dev1.DevCmd = 3')

        # Killed and started again, again and again.
        for _ in range(2):
            w.program.lines.clear()
            link.sock.close()
            lost = time.monotonic()
            w.program.says('^disconnected', 4)
            link = w.connected()
            w.program.says('^connected')
            assert 4.5 < time.monotonic() - lost < 8, time.monotonic() - lost


def a_server_with_other_numbers_gets_orders_only_where_it_has_told_a_value():
    with Workstation() as w:
        link = w.connected(values=package(item(1, 1, 6, bytes(4)), item(1, 11, 15, b'\x01\0\0\0')))
        w.program.says('обозначает другое поле')
        w.program.says('^connected')
        w.program.type('Dev1.NotLink')
        w.program.says('Dev1.NotLink has not come')
        w.program.type('SYSTEM.SecureMode = 2')
        w.program.says('не отправлена: SYSTEM.SecureMode: сервер нумерует поля иначе')
        w.program.type('Dev1.DevCmd = 3')
        assert link.expect(WRITE)[8:15] == item(1, 1, 6, b'')[:7]


def a_save_has_failed_when_its_flag_still_stands_after_some_seconds():
    def one(flag):
        with Workstation() as w:
            link = w.connected()
            w.program.says('^connected')
            w.program.type('SYSTEM.SavePrj = 1')
            link.send(WRITE, link.expect(WRITE))                # a server may answer with what was written
            link.expect(SLICE, skip=PING)
            link.send(SLICE, package(item(0, 0, 0, flag)))
            link.send(CHANGES, package(item(1, 11, 14, bytes(4))))
            w.program.says('NotLink = False')
            assert any('не подтвердил, что проект сохранён' in line for line in w.program.lines) == flag[0], w.program.lines

    return [lambda f=f: one(f) for f in (b'\0\0\0\0', b'\x01\0\0\0')]


def damage_ends_the_link_with_a_line():
    lying = [struct.pack('<ii', 1, 0), struct.pack('<ii', -1, 0), struct.pack('<ii', 1, 1) + bytes(19),
             struct.pack('<ii', 0x7FFFFFFF, 0)]
    cases = [(frame(12), r'Неверный код команды \(12\)\.'),
             (frame(PING)[:-1] + b'\0', 'Неверный формат команды'),
             (frame(CHANGES, size=-1), 'Неверный размер команды'),
             (frame(CHANGES, size=0x7FFFFFFF), 'Неверный размер команды')]
    cases += [(frame(CHANGES, lie), 'Неверный формат пакета') for lie in lying]

    def one(damage, line):
        with Workstation() as w:
            link = w.connected()
            w.program.says('^connected')
            link.sock.sendall(damage)
            assert link.ends(9) < 5
            w.program.says(line)
            w.program.says('^disconnected')

    return [lambda c=c: one(*c) for c in cases]


def a_damaged_project_is_refused_and_asked_for_again():
    def one(image):
        with Workstation() as w:
            link = w.found()
            link.expect(PROJECT)
            if image is None:
                link.sock.close()                  # during a wait of 30 s: over at once
            else:
                link.send(PROJECT, image)
                assert link.ends(9) < 5
            w.program.says('НЕ инициализировано', 4)
            w.connected()
            w.program.says('^connected')

    return [lambda i=i: one(i) for i in (None, b'', IMAGE[:40], IMAGE[:20] + b'\xFF' * 39)]


def an_idle_workstation_pings_three_times_in_ten_seconds():
    with Workstation() as w:
        link = w.connected()
        end, seen = time.monotonic() + 10, []
        while select.select([link.sock], [], [], max(0, end - time.monotonic()))[0]:
            seen.append(link.read()[0])
            link.send(seen[-1])
        assert seen == [PING] * 3, seen


def a_polling_workstation_begins_with_the_plants_values_and_asks_each_interval():
    with Workstation(EnableCurrData=0, RefreshInterval=2) as w:
        link = w.connected(b'\x03', package(item(1, 11, 14, bytes(4))))
        end, seen = time.monotonic() + 7, []
        while select.select([link.sock], [], [], max(0, end - time.monotonic()))[0]:
            seen.append(link.read()[0])
            link.send(SLICE, package(item(1, 11, 14, b'\x01\0\0\0')))
        assert seen == [SLICE] * 3, seen
        w.program.says('Dev1.NotLink = True')
        told = [line for line in w.program.lines if 'NotLink' in line]
        assert len(told) == 1, told     # the first slice was there before anybody looked


def an_order_is_confirmed_behind_a_slow_slice():
    with Workstation(EnableCurrData=0) as w:
        link = w.connected(b'\x03')
        link.expect(SLICE)
        w.program.type('Dev1.DevCmd = 3')
        order = link.expect(WRITE)
        for byte in frame(SLICE, EMPTY):
            link.sock.sendall(bytes([byte]))
            time.sleep(0.15)
        link.send(WRITE, order)
        w.program.says('Dev1.DevCmd = 3')


def a_silent_server_is_given_up_after_ten_seconds():
    with Workstation() as w:
        silence = w.connected().ends(15)
        assert 9.5 < silence < 13, silence
        w.program.says('Истек тайм-аут ожидания пинга от MASTER-сервера')


class Server(Side):
    """`plant serve` with one controller, and workstations that come to it."""

    def __init__(self, *args, latches=0, blocks=''):
        self.port = free_port()
        self.folder = tempfile.TemporaryDirectory()
        with open(self.folder.name + '/Demo.plant', 'w') as plant:
            plant.write('project Demo\ncontroller Dev1\n  aggregate A\n    Latch : PSetD\n' + blocks)
            plant.writelines(f'    L{n} : PSetD\n' for n in range(latches))
        self.program = Program('serve', self.folder.name + '/Demo.plant', '--port', str(self.port), *args)
        self.program.says('is served on port')

    def open(self):
        return Stream(socket.create_connection(('127.0.0.1', self.port)))

    def workstation(self):
        link = self.open()
        link.send(PROJECT, b'\x02')
        image = link.expect(PROJECT)
        assert image[:5] == IMAGE[:5], image[:8].hex()
        link.send(SLICE)
        values = unpack(link.expect(SLICE))
        link.send(READY, b'\x02')
        link.expect(READY)
        return link, values


def unpack(data):
    count, text = struct.unpack_from('<ii', data)
    assert len(data) == 8 + 19 * count + text
    return {tag: (fb, field, value) for fb, field, tag, _, value in
            (struct.unpack_from('<HBid4s', data, 8 + 19 * i) for i in range(count))}


def a_server_answers_the_search_for_its_plant_only():
    with Server() as s, socket.socket(type=socket.SOCK_DGRAM) as udp:
        udp.settimeout(1)
        for request in (search(s.port, 'OPER1', 'Other', 1), search(s.port + 1, 'OPER1', 'Demo', 1), b'\x01', b'',
                        search(s.port, 'OPER1', 'demo', 1)):
            udp.sendto(request, ('127.0.0.1', s.port + 1))
        answer = udp.recv(1024)
        assert answer == search(s.port, answer[11:11 + answer[10]].decode(), 'Demo', 0), answer.hex()
        udp.settimeout(0.3)
        try:
            raise AssertionError(udp.recv(1024).hex())
        except socket.timeout:
            pass


def a_server_serves_several_workstations():
    with Server() as s:
        (one, values), (two, _) = s.workstation(), s.workstation()
        assert [values[tag][:2] for tag in (0, 5, 6, 14)] == [(0, 0), (0, 0), (1, 1), (1, 11)], values
        one.send(WRITE, package(item(1, 5, next(t for t, v in values.items() if v[:2] == (1, 5)), b'\x07\0\0\0')))
        one.expect(WRITE)
        for link in one, two:
            while (1, 5, b'\x07\0\0\0') not in unpack(link.expect(CHANGES)).values():
                pass
        two.send(PING)
        two.expect(PING, b'')

        # A reference travels to the others as it was sent.
        reference = package(item(3, 2, -1, b'\x01\x01\0\x03', 0))
        one.send(WRITE, reference)
        one.expect(WRITE)
        while two.expect(CHANGES) != reference:
            pass

        for damage in (frame(12), frame(WRITE, struct.pack('<ii', 9, 0)), frame(WRITE, size=-5), frame(WRITE, size=2 << 20),
                       b'GET /index.html HTTP/1.1\r\n\r\n'):
            bad = s.open()
            bad.sock.sendall(damage)
            assert bad.ends(9) < 5
        two.send(PING)
        two.expect(PING)
        silence = two.ends(15)
        assert 9.5 < silence < 13, silence
        s.program.says('Истек тайм-аут ожидания пинга от АРМа')


def a_peer_that_asks_and_never_listens_stops_nobody():
    with Server(latches=2000) as s:
        calm, _ = s.workstation()
        greedy = s.open()
        key = package(item(0, 0, 2, b'\x03\0\0\0'))                                          # SYSTEM.SecureMode
        greedy.sock.sendall(frame(PROJECT, b'\x02') * 500 + frame(WRITE, key))
        while not any('тайм-аут' in line for line in s.program.lines):
            calm.send(PING)
            calm.expect(PING)
            time.sleep(0.2)
        calm.send(SLICE)
        assert unpack(calm.expect(SLICE))[2][2][0] == 0, 'all 500 images were made and queued'


def a_silent_crowd_keeps_no_workstation_out():
    with Server() as s:
        resource.prlimit(s.program.process.pid, resource.RLIMIT_NOFILE, (128, 128))
        old, _ = s.workstation()
        crowd = [s.open() for _ in range(100)]
        new, _ = s.workstation()
        for link in old, new:
            link.send(PING)
            link.expect(PING)


def a_log_that_nobody_reads_does_not_hold_the_plant():
    with Server() as s:
        with s.program.arrived:                    # a pipe takes 64 KB
            for _ in range(1500):
                stranger = s.open()
                stranger.sock.sendall(bytes(20))
                assert stranger.ends(20) < 20
        s.program.says('Неверный формат команды')


def an_alarm_of_one_cycle_is_pushed_and_old_values_have_a_time():
    program = 'D.N := D.N + 1; IF D.N = 7 THEN D.N := 0; D.Trip := D.N = 0'
    with Server(blocks='    D : PFBData upper\n      @field Trip Bool Аларм\n      @field N Int Статус\n'
                       f'    P : PSCV upper\n      @program\n        {program}\n') as s:
        link, _ = s.workstation()
        seen = []
        while len(seen) < 8:
            link.send(PING)
            seen += [v[2][0] for v in unpack(link.expect(CHANGES, skip=PING)).values() if v[:2] == (4, 1)]
        assert seen in ([0, 1] * 4, [1, 0] * 4), seen
        link.send(SLICE)
        data = link.expect(SLICE, skip=PING)
        assert min(struct.unpack_from('<d', data, 15 + 19 * i)[0] for i in unpack(data)) > NOON


def run(name, case, failures):
    try:
        more = case()
        for i, part in enumerate(more or []):
            start(f'{name} {i + 1}', part, failures)
    except Exception:
        failures.append(f'{name}:\n{traceback.format_exc()}')


threads = []


def start(name, case, failures):
    thread = threading.Thread(target=run, args=(name, case, failures))
    threads.append(thread)
    thread.start()


if __name__ == '__main__':
    os.environ['ASAN_OPTIONS'] = 'detect_leaks=0'
    failures = []
    wanted = sys.argv[2:]
    for name, case in list(globals().items()):
        if re.match('(a|an|damage)_', name) and (not wanted or name in wanted):
            start(name, case, failures)
    for thread in threads:                         # grows while cases start more
        thread.join()
    print('\n'.join(failures))
    sys.exit(bool(failures))
