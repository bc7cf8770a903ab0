/** The same for a Python script: `pelmor` offers the same names, and what the script prints becomes its log. */
export const pythonWrapper = `
import atexit, collections.abc, io, json, os, sys, threading, traceback, types

payload = json.load(io.TextIOWrapper(sys.stdin.buffer, encoding="utf-8"))

class Printed(io.BytesIO):
    lines = 0

    def is_full(self):
        return self.tell() > 10_000_000 or self.lines > 10_000

    def write(self, data):
        self.lines += bytes(data).count(b"\\n")
        if self.is_full():
            raise RuntimeError("The script prints more than anybody can read.")
        return super().write(data)

    # Programs that a script starts may be given its output, which must be a file's.
    def fileno(self):
        return 2

# What libraries warn of must not end a script.
class Warned(Printed):
    def write(self, data):
        return len(data) if printed.buffer.is_full() else printed.buffer.write(data)

def open_text(buffer):
    return io.TextIOWrapper(buffer, encoding="utf-8", errors="backslashreplace", newline="", write_through=True)

tests, modified, printed = [], {}, open_text(Printed())
read_printed = lambda: printed.buffer.getvalue().decode("utf-8", "replace")

class Cancelled(Exception):
    pass

class Env:
    def get(self, name, default=None):
        for values in (modified, payload.get("variables") or {}, payload.get("environment") or {}):
            if name in values:
                return values[name]
        return default

    def set(self, name, value):
        if not isinstance(name, str) or not name:
            raise TypeError("Expected key to be a string")
        modified[name] = value

class Response(dict):
    def __getattr__(self, name):
        return self.get(name)

    def json(self):
        body = self.get("body")
        return json.loads(body) if isinstance(body, str) else body

    def header(self, name):
        return next((h["value"] for h in self["headers"] if h["key"].lower() == name.lower()), None)

class Pelmor:
    request = payload.get("request")
    response = Response(payload["response"]) if payload.get("response") else None
    env = Env()

    def cancel(self, reason=""):
        # The script may catch what is thrown, or be in another thread.
        result.update(success=False, cancelled=True, error=str(reason))
        raise Cancelled(reason)

    def test(self, name, check):
        entry = {"name": str(name), "passed": False}
        tests.append(entry)
        try:
            outcome = check() if callable(check) else check
            if isinstance(outcome, collections.abc.Awaitable):
                import asyncio
                from concurrent.futures import ThreadPoolExecutor
                async def wait():
                    return await outcome
                # A thread has one loop, in which the script itself may run.
                outcome = ThreadPoolExecutor(1).submit(asyncio.run, wait()).result()
            if isinstance(outcome, (types.GeneratorType, types.AsyncGeneratorType, map, filter)):
                raise TypeError("The check gives an iterator, so none of it has run.")
            # A function that returns nothing is one that raises when it fails.
            entry["passed"] = bool(outcome) or (outcome is None and check is not None)
        except Exception as error:
            entry["error"] = str(error) or type(error).__name__

result, output = {"success": True, "cancelled": False}, sys.stdout

def end():
    global output
    if not output:
        return
    stream, output = output, None
    result.update(logs=read_printed().splitlines(), tests=tests)
    try:
        text = json.dumps({**result, "modifiedVariables": modified}, default=str, allow_nan=False)
    except ValueError as error:
        result.update(success=False, error=f"A variable can only hold what JSON can: {error}")
        text = json.dumps(result)
    stream.write("\\n" + text + "\\n")
    stream.flush()

def makes_tests(code, *callers):
    if code in callers:
        return False
    inner = [constant for constant in code.co_consts if isinstance(constant, types.CodeType)]
    called = [getattr(vars(script).get(name), "__code__", None) for name in code.co_names]
    return {"pelmor", "test"} <= set(code.co_names) or any(
        makes_tests(one, code, *callers) for one in inner + called if one
    )

# In the two libraries below most others. Of answers, only JSON is sure to end: a stream of events doesn't.
def is_asking(frame):
    if frame.f_code.co_name in ("_send_output", "getresponse", "_receive_response_headers"):
        return True
    headers = getattr(frame.f_locals.get("self"), "headers", None)
    return frame.f_code.co_name == "read" and "application/json" in str(headers)

# Tests that wait for a timer or a slow server. Whatever else is left running, such as a worker, may have none to make.
def has_tests_to_come():
    frames = sys._current_frames()
    for thread in threading.enumerate():
        timer = getattr(thread, "function", None)
        if thread is not limit and hasattr(timer, "__code__") and makes_tests(timer.__code__):
            return True
        frame, asks = frames.get(thread.ident), False
        while frame:
            asks = asks or is_asking(frame)
            if asks and frame.f_code.co_filename == "script" and makes_tests(frame.f_code):
                return True
            frame = frame.f_back
    return False

def cut_off():
    result.update(isCutOff=True, hasLostTests=has_tests_to_come())
    end()
    os._exit(0)

def fail(error):
    # None, 0 and False are the ways to end a script that went well.
    if isinstance(error, Cancelled) or isinstance(error, SystemExit) and error.code in (None, 0):
        return
    lines = [frame.lineno for frame in traceback.extract_tb(error.__traceback__) if frame.filename == "script"]
    place = f" (line {lines[-1]})" if lines else ""
    said = []
    if isinstance(error, SystemExit) and not isinstance(error.code, str):
        # Before an exit with a number, programs and unittest print the reason, and the command line shows no logs.
        # unittest shortens long values to "secr[9 chars]word", in which no mask finds the secret.
        said = [line for line in read_printed().splitlines()[-30:] if " chars]" not in line]
    result.update(success=False, error="\\n".join([f"{type(error).__name__}: {error}{place}", *said]))

sys.stdout, sys.stderr = printed, open_text(Warned())
threading.excepthook = lambda thrown: thrown.exc_type is SystemExit or fail(thrown.exc_value)
# Threads may still set a variable or make a test. What never ends, such as a server, is cut off.
atexit.register(end)
# unittest and pickle look for the script's classes in the main module.
script = sys.modules["__main__"] = types.ModuleType("__main__")
script.pelmor = Pelmor()
try:
    exec(compile(payload["script"], "script", "exec"), vars(script))
except BaseException as error:
    fail(error)
limit = threading.Timer(2, cut_off)
limit.daemon = True
limit.start()
`;
