#!/usr/bin/env python3
"""A shop of three PCs as real processes, each with its own folder and address. Needs root.

    ninja -C build/release shop_pc && tests/network/shop_in_namespaces.py build/release/tests/shop_pc

With --large, times are taken in a shop of 20,000 jobs instead; with --clicks, how long each PC's window stands still at most while
a shop of three years with all its photos gains a member, loses its cables and starts again. With --storm MINUTES, everybody sells while cables
and power fail, and folders are put back from older copies. With --day, a busy day goes over a shop's bad Wi-Fi. With --drills, the main computer dies, is replaced and comes
back, and folders are copied. With --earlier PROGRAM or --earlier-main PROGRAM, the second PC or the main computer runs
another version's shop_pc.
"""
import collections, os, random, shutil, subprocess, sys, tempfile, threading, time

NETWORK = f"tl{os.getpid() % 10000}"


def run(command):
    subprocess.run(command.split(), check=True)


class Pc:
    """In a network namespace, with one cable to the shop's switch."""

    def __init__(self, number, program, folder):
        self.name, self.cable = f"{NETWORK}-{number}", f"{NETWORK}p{number}"
        self.program, self.folder = program, f"{folder}/{number}"
        os.mkdir(self.folder, 0o700)
        run(f"ip netns add {self.name}")
        run(f"ip link add {self.cable} type veth peer name eth0 netns {self.name}")
        run(f"ip link set {self.cable} master {NETWORK} up")
        run(f"ip -n {self.name} addr add 10.77.0.{number}/24 brd + dev eth0")
        run(f"ip -n {self.name} link set eth0 up")
        run(f"ip -n {self.name} link set lo up")
        self.start()

    def start(self):
        environment = dict(os.environ, QT_QPA_PLATFORM="offscreen", HOME=self.folder, XDG_RUNTIME_DIR=self.folder)
        self.process = subprocess.Popen(["ip", "netns", "exec", self.name, self.program, self.folder], env=environment,
                                        stdin=subprocess.PIPE, stdout=subprocess.PIPE, text=True, bufsize=1)
        assert self.hear() == "ready"

    def hear(self):
        return self.process.stdout.readline().strip()

    def say(self, text):
        self.process.stdin.write(text + "\n")

    def __call__(self, text):
        self.say(text)
        return self.hear()

    def cut_power(self):
        self.process.kill()
        self.process.wait()

    def copy_folder(self):
        """As a disk image or a file backup does, while the program works."""
        shutil.rmtree(self.folder + ".copy", ignore_errors=True)
        assert self("save") == "saved"
        shutil.copytree(self.folder, self.folder + ".copy", ignore=shutil.ignore_patterns("*.lock"))

    def restore_folder(self):
        self.cut_power()
        shutil.rmtree(self.folder)
        shutil.copytree(self.folder + ".copy", self.folder)
        self.start()

    def take_copy_of(self, other):
        self.cut_power()
        shutil.rmtree(self.folder)
        shutil.copytree(other.folder + ".copy", self.folder)
        self.start()

    def empty(self):
        self.cut_power()
        shutil.rmtree(self.folder)
        os.mkdir(self.folder, 0o700)
        self.plug(True)
        self.start()

    def plug(self, on):
        run(f"ip link set {self.cable} {'up' if on else 'down'}")

    def slow_down(self, rate):
        """Both ways."""
        shape = f"root tbf rate {rate} burst 64kb latency 200ms"
        run(f"tc qdisc replace dev {self.cable} {shape}")
        run(f"ip netns exec {self.name} tc qdisc replace dev eth0 {shape}")

    def media(self):
        return {entry.name: entry.stat().st_size for entry in os.scandir(self.folder + "/media")}

    def state(self):
        role, connection, waiting, connected, aside, rival = map(int, self("state").split())
        return {"role": role, "connection": connection, "waiting": waiting, "connected": connected, "aside": aside, "rival": rival}


def until(what, holds, seconds=60):
    start = time.time()
    while not holds():
        if time.time() - start > seconds:
            sys.exit(f"FAILED: {what}")
        time.sleep(0.05)
    print(f"{time.time() - start:6.2f} s  {what}")


CONNECTED, MAIN_LOST, REPLACED, COPIED = 0, 10, 11, 12  # as MemberConnection names them


def pair(main, member, by_code=False):
    invite = main("invite")
    code = invite.split("&c=")[1].split("&")[0]
    member.say(("code " + code if by_code else "join " + invite) + " Counter")
    digits = main("admit")
    assert member.hear() == f"digits {digits}" and len(digits) == 4, "both screens show the same digits"
    assert member.hear() == "joined"
    until("paired by " + ("code" if by_code else "invite"), lambda: member.state()["connection"] == CONNECTED)


def large_shop(pcs):
    main, counter, bench = pcs
    assert main("fill") == "filled"
    main.cut_power()
    start = time.time()
    main.start()
    main("note job1 x")
    main("save")
    print(f"{time.time() - start:6.2f} s  the data file read and written")
    for member in (counter, bench):
        pair(main, member)
    for writer in (main, counter) * 3:
        time.sleep(2)
        text = str(time.time())
        writer(f"note job7 {text}")
        until("a note is on the bench", lambda: bench(f"has job7 {text}") == "1")


def clicked_on(pcs):
    """Somebody works on every PC meanwhile."""
    main, counter, bench = pcs

    def ask(what):
        waits = [int(pc("waits")) for pc in pcs]
        print(f"{max(waits):6} ms {what}: {waits}", flush=True)

    assert main("fill 3") == "filled"
    main.cut_power()
    main.start()
    for pc in pcs:
        pc("click")
    time.sleep(20)
    ask("once the program has started")
    time.sleep(20)
    ask("every day")
    pair(main, counter)
    time.sleep(20)
    ask("a PC joined")
    for cable in (counter, main):
        cable.plug(False)
        time.sleep(20)
        cable.plug(True)
        until("it is back", lambda: counter.state()["connection"] == CONNECTED)
        time.sleep(5)
        ask("a cable was out")
    main.cut_power()
    main.start()
    main("click")
    until("it is back", lambda: counter.state()["connection"] == CONNECTED)
    time.sleep(70)  # what waits for a minute has its turn
    ask("the main computer started again")


def storm(pcs, minutes):
    """What was lost with an older copy is lost, but all agree, stock fits the sales, and no number comes twice."""
    main, stock = pcs[0], 100_000
    item, job = main(f"item {stock}"), main("job Screen")
    for member in pcs[1:]:
        pair(main, member)
    until("all hold the same records", lambda: len({pc("records") for pc in pcs}) == 1)
    for pc in pcs:
        pc.copy_folder()
    seed = int(time.time())
    print("seed", seed)
    chance, end = random.Random(seed), time.time() + 60 * minutes
    while time.time() < end:
        squall(pcs, chance, item, job)
        settle(pcs, item, stock)


def squall(pcs, chance, item, job):
    """A minute of bad luck."""
    done, unplugged, end = collections.Counter(), set(), time.time() + 60
    while time.time() < end:
        pc = chance.choice(pcs)
        what = chance.choices(["sell", "note", "cable", "power", "copy", "restore", "wait"], [60, 20, 10, 5, 2, 1, 5])[0]
        done[what] += 1
        if what == "sell":
            pc(f"sell {item} 1")
        elif what == "note":
            pc(f"note {job} {time.time()}")
        elif what == "cable":
            pc.plug(pc in unplugged)
            unplugged ^= {pc}
        elif what == "power":
            pc.cut_power()
            pc.start()
        elif what == "copy":
            pc.copy_folder()
        elif what == "restore":
            print("          restoring", pc.name)
            pc.restore_folder()
        else:
            time.sleep(chance.random())
    for pc in unplugged:
        pc.plug(True)
    print(time.strftime("%H:%M:%S"), dict(done))


def settle(pcs, item, stock):
    until("everybody is back", lambda: pcs[0].state()["connected"] == 2, 120)
    until("nothing waits", lambda: not any(pc.state()["waiting"] for pc in pcs))
    until("all hold the same records", lambda: len({pc("records") for pc in pcs}) == 1)
    for pc in pcs:
        sales, numbers = map(int, pc("numbers").split())
        assert sales == numbers, f"{sales} sales with {numbers} numbers"
        assert int(pc(f"stock {item}")) == stock - sales, f"{sales} sales, {pc(f'stock {item}')} of {stock} left"


def shop(pcs):
    main, counter, bench = pcs
    agree = lambda: len({pc("records") for pc in pcs}) == 1
    item, job = main("item 10"), main("job Screen")

    pair(main, counter)
    pair(main, bench, by_code=True)
    until("all hold the same records", agree)

    counter(f"photo {job} 3000000")
    counter(f"note {job} at the counter")
    until("a photo and a note are everywhere", agree)

    counter.plug(False)
    main(f"sell {item} 1")
    assert main("save") == "saved"
    main.cut_power()
    until("the bench notices the power cut", lambda: bench.state()["connection"] != CONNECTED)
    until("the counter notices its cut cable", lambda: counter.state()["connection"] != CONNECTED)
    counter(f"sell {item} 2")
    counter(f"note {job} while the cable was out")
    time.sleep(1)
    counter(f"sell {item} 1")
    bench(f"note {job} while the main computer was off")
    assert counter("save") == "saved"
    counter.cut_power()
    counter.start()
    main.start()
    main(f"note {job} after the power cut")
    counter.plug(True)
    until("everybody is back", lambda: main.state()["connected"] == 2)
    until("nothing waits", lambda: counter.state()["waiting"] + bench.state()["waiting"] == 0)
    until("all hold the same records", agree)
    assert [pc(f"stock {item}") for pc in pcs] == ["6"] * 3, "10 - 1 - 2 - 1"

    main.plug(False)
    until("a cable is pulled: the main computer knows", lambda: main.state()["connected"] == 0)
    time.sleep(30)  # by then members ask ever more rarely
    main.plug(True)
    until("and everybody comes back", lambda: main.state()["connected"] == 2, 12)
    main("remove 0")
    until("a removed PC is empty", lambda: counter("records") != main("records") and counter.state()["connection"] != CONNECTED)
    print("All well.")


def day(pcs):
    """30 check-ins with photos, 40 sales and 20 hand-overs on a line of 25 Mbit/s that breaks now and then."""
    main = pcs[0]
    item = main("item 1000")
    for member in pcs[1:]:
        pair(main, member)
    for pc in pcs:
        pc.slow_down("25mbit")
    broken = {pc: 0 for pc in pcs}  # when its cable was last out; a cut line is noticed after a few seconds
    papers, temporary, waits, over = [], [], [], threading.Event()

    def paper(pc, record):
        start = time.time()
        text = pc("paper " + record)
        papers.append(text)
        waits.append(time.time() - start)
        is_whole = all(start - broken[end] > 15 for end in (pc, main))
        if "T-" in text and text.endswith("reachable") and is_whole:
            temporary.append((pc.name, text))

    def work(pc):
        chance, jobs = random.Random(pc.name), []
        todo = ["checkin"] * 10 + ["sell"] * (13 if pc != main else 14) + ["collect"] * (7 if pc != main else 6)
        chance.shuffle(todo)
        while todo:
            what = todo.pop(0)
            if what == "collect" and not jobs:
                todo.append(what)
                continue
            if what == "checkin":
                jobs.append(pc("checkin 4 3000000"))
                paper(pc, jobs[-1])
            elif what == "sell":
                paper(pc, pc(f"sell {item} 1"))
            else:
                paper(pc, pc("collect " + jobs.pop(0)))
            time.sleep(chance.uniform(2, 10))

    def break_cables():
        chance = random.Random(1)
        while not over.wait(chance.uniform(15, 30)):
            pc = chance.choice(pcs)
            broken[pc] = time.time() + 8
            pc.plug(False)
            time.sleep(chance.uniform(2, 8))
            pc.plug(True)
            broken[pc] = time.time()

    workers = [threading.Thread(target=work, args=(pc,)) for pc in pcs]
    cables = threading.Thread(target=break_cables)
    start = time.time()
    for thread in (*workers, cables):
        thread.start()
    for worker in workers:
        worker.join()
    print(f"{time.time() - start:6.0f} s  of work: {len(papers)} papers, {sum('T-' in text for text in papers)} with a temporary "
          f"number as the main computer was away; a number came after {sorted(waits)[len(waits) // 2]:.1f} s, at most {max(waits):.1f} s")
    over.set()
    cables.join()
    until("everybody is back", lambda: main.state()["connected"] == 2, 60)
    until("nothing waits", lambda: not any(pc.state()["waiting"] for pc in pcs), 600)
    until("all hold the same records", lambda: len({pc("records") for pc in pcs}) == 1)
    until("and the same photos", lambda: main.media() == pcs[1].media() == pcs[2].media(), 600)
    assert len(main.media()) == 120, len(main.media())
    assert main("numbers") == "40 40", main("numbers")
    assert not temporary, temporary
    print("All well.")


def agree(pcs, item, sold, stock=100):
    """All PCs hold the same, no paid sale is missing, and no number stands twice."""
    until("nothing waits", lambda: not any(pc.state()["waiting"] for pc in pcs))
    until("all hold the same records", lambda: len({pc("records") for pc in pcs}) == 1)
    assert pcs[0]("numbers") == f"{sold} {sold}", f"sold {sold}: " + pcs[0]("numbers")
    assert int(pcs[0](f"stock {item}")) == stock - sold


def opened(pcs):
    """The shop as each drill finds it, with one sale."""
    main = pcs[0]
    item = main("item 100")
    for member in pcs[1:3]:
        pair(main, member)
    main(f"sell {item} 1")
    until("all hold the same records", lambda: len({pc("records") for pc in pcs[:3]}) == 1)
    return item


def comes_back_as_a_member(old, main):
    until("the old main computer learns that it was replaced", lambda: old.state()["connection"] == REPLACED, 20)
    pair(main, old)


def replaced_with_its_backup(pcs):
    main, counter, bench, new = pcs
    item = opened(pcs)
    backup = main("backup")
    main(f"sell {item} 1")
    until("the counter has the sale that the backup lacks", lambda: counter("numbers") == "2 2")
    main.plug(False)
    main(f"sell {item} 1")  # nobody hears of this one
    main("save")
    main.cut_power()
    counter(f"sell {item} 1")
    assert new("replace " + backup) == "main"
    until("everybody comes by themselves", lambda: new.state()["connected"] == 2, 90)
    until("the counter offers what the backup lacks", lambda: counter.state()["aside"] == 1)
    counter("aside 1")
    agree([new, counter, bench], item, 3)
    main.plug(True)
    main.start()
    comes_back_as_a_member(main, new)
    agree(pcs, item, 4)


def replaced_by_a_member(pcs):
    main, counter, bench, _ = pcs
    item = opened(pcs)
    main.cut_power()
    bench(f"sell {item} 1")
    counter(f"sell {item} 1")
    assert counter("main") == "main"
    pair(counter, bench)
    agree([counter, bench], item, 3)
    main.start()
    comes_back_as_a_member(main, counter)
    main(f"sell {item} 1")
    agree(pcs[:3], item, 4)


def two_main_computers(pcs):
    main, counter, bench, twin = pcs
    item = opened(pcs)
    main.copy_folder()
    twin.take_copy_of(main)
    until("both learn of each other", lambda: main.state()["rival"] and twin.state()["rival"], 90)
    twin(f"sell {item} 1")
    main(f"sell {item} 1")
    main("stay 1")
    comes_back_as_a_member(twin, main)
    until("everybody is back", lambda: main.state()["connected"] == 3)
    agree(pcs, item, 3)


def older_copy(pcs):
    main, counter, bench, _ = pcs
    item = opened(pcs)
    main.copy_folder()
    main(f"sell {item} 1")
    until("the counter has the sale", lambda: counter("numbers") == "2 2")
    main.restore_folder()
    main(f"sell {item} 1")
    until("the counter offers what was lost", lambda: counter.state()["aside"] == 1)
    counter("aside 1")
    agree(pcs[:3], item, 3)
    until("the bench has nothing more to offer", lambda: bench.state()["aside"] == 0)


def lost_data(pcs):
    main, counter, bench, _ = pcs
    item = opened(pcs)
    backup = main("backup")
    counter.plug(False)
    main(f"sell {item} 1")
    until("the bench has the sale that the backup lacks", lambda: bench("numbers") == "2 2")
    for remedy in (f"restore {backup}", "bring"):
        main.cut_power()
        os.remove(main.folder + "/tinkerloft_data.json")
        main.start()
        until("the bench tells why it waits", lambda: bench.state()["connection"] == MAIN_LOST)
        main(remedy)
        until("the bench is back", lambda: main.state()["connected"] == 1, 90)
    counter.plug(True)
    until("the counter is back", lambda: main.state()["connected"] == 2, 90)
    agree(pcs[:3], item, 2)


def copied_member(pcs):
    main, counter, bench, twin = pcs
    item = opened(pcs)
    counter.copy_folder()
    twin.take_copy_of(counter)
    until("the copy is refused", lambda: twin.state()["connection"] == COPIED)
    twin(f"sell {item} 1")
    counter(f"sell {item} 1")
    pair(main, twin)
    agree(pcs, item, 3)


def erased_while_a_member_is_off(pcs):
    main, counter, bench, _ = pcs
    item, job = opened(pcs), main("job Screen")
    until("the counter has the job", lambda: counter(f"note {job} x") == "ok")
    counter.plug(False)
    until("the counter is alone", lambda: counter.state()["connection"] != CONNECTED)
    counter(f"note {job} edited while it was off")
    main("erase")
    counter.plug(True)
    until("everybody is back", lambda: main.state()["connected"] == 2)
    until("nothing waits", lambda: counter.state()["waiting"] == 0)
    agree(pcs[:3], item, 0, stock=99)
    assert main(f"has {job} edited while it was off") == "0", "the erase wins"


DRILLS = [replaced_with_its_backup, replaced_by_a_member, two_main_computers, older_copy, lost_data,
          copied_member, erased_while_a_member_is_off]


def run_drills(pcs):
    for drill in DRILLS:
        print(drill.__name__.replace("_", " "))
        drill(pcs)
        for pc in pcs:
            pc.empty()


if __name__ == "__main__":
    folder = tempfile.mkdtemp(prefix="shop-")
    run(f"ip link add {NETWORK} type bridge")
    run(f"ip link set {NETWORK} up")
    try:
        numbers = (1, 2, 3, 4) if "--drills" in sys.argv else (1, 2, 3)
        programs = {number: os.path.abspath(sys.argv[1]) for number in numbers}
        for option, number in (("--earlier-main", 1), ("--earlier", 2)):
            if option in sys.argv:
                programs[number] = os.path.abspath(sys.argv[sys.argv.index(option) + 1])
        pcs = [Pc(number, programs[number], folder) for number in numbers]
        if "--drills" in sys.argv:
            run_drills(pcs)
        elif "--day" in sys.argv:
            day(pcs)
        elif "--storm" in sys.argv:
            storm(pcs, float(sys.argv[-1]))
        else:
            (large_shop if "--large" in sys.argv else clicked_on if "--clicks" in sys.argv else shop)(pcs)
    finally:
        for number in (1, 2, 3, 4):
            name = f"{NETWORK}-{number}"
            for process in subprocess.run(["ip", "netns", "pids", name], capture_output=True, text=True).stdout.split():
                os.kill(int(process), 9)
            subprocess.run(["ip", "netns", "del", name], stderr=subprocess.DEVNULL)
        run(f"ip link del {NETWORK}")
        shutil.rmtree(folder)
