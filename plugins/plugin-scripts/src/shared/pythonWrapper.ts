/** The same for a Python script: `pelmor` offers the same names, and what the script prints becomes its log. */
export const pythonWrapper = `
import _thread, atexit, collections.abc, io, json, os, sys, threading, time, traceback, types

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

# For questions to the application. Another process would take answers that aren't its own.
pipe, asking = open(3, "r+b", buffering=0), threading.Lock()
os.set_inheritable(3, False)
if hasattr(os, "register_at_fork"):
    os.register_at_fork(after_in_child=pipe.close)
lines = io.BufferedRWPair(pipe, pipe)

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

    def resolve(self, *texts):
        # Without a text, it gives the body, also that of a form.
        text = ("" if texts[0] is None else texts[0]) if texts else None
        if text is not None and not isinstance(text, str):
            raise TypeError("Expected value to be a string")
        question = json.dumps({"text": text, "variables": modified}, default=str, allow_nan=False)
        with asking:
            lines.write(question.encode() + b"\\n")
            lines.flush()
            answer = json.loads(lines.readline())
        if "error" in answer:
            raise RuntimeError(answer["error"])
        return answer["text"]

class Record(dict):
    def __getattr__(self, name):
        # Copying looks for methods that a record has or hasn't.
        if name.startswith("__"):
            raise AttributeError(name)
        return self.get(name)

class Response(Record):
    def json(self):
        body = self.get("body")
        return json.loads(body) if isinstance(body, str) else body

    def header(self, name):
        return next((h["value"] for h in self["headers"] if h["key"].lower() == name.lower()), None)

class Pelmor:
    request = Record(payload["request"])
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

result, output, ending = {"success": True, "cancelled": False}, os.fdopen(os.dup(1), "w"), threading.Lock()
# Programs that the script starts would print into the result.
os.dup2(2, 1)

def end():
    # The first thread that comes here ends the process. Any other waits for that.
    ending.acquire()
    result.update(logs=read_printed().splitlines(), tests=tests)
    try:
        text = json.dumps({**result, "modifiedVariables": modified}, default=str, allow_nan=False)
    except ValueError as error:
        result.update(success=False, error=f"A variable can only hold what JSON can: {error}")
        text = json.dumps(result)
    output.write("\\n" + text + "\\n")
    output.flush()

def fail(error):
    if isinstance(error, Cancelled):
        return
    lines = [frame.lineno for frame in traceback.extract_tb(error.__traceback__) if frame.filename == "script"]
    place = f" (line {lines[-1]})" if lines else ""
    result.update(success=False, error=f"{type(error).__name__}: {error}{place}")

def stop_in_time():
    limit = payload["timeLimit"]
    time.sleep(limit["ms"] / 1000)
    # Its first error tells more.
    if result["success"]:
        result.update(success=False, error=limit["message"])
    end()
    os._exit(1)

sys.stdout, sys.stderr = printed, open_text(Warned())
sys.excepthook = lambda _, error, __: fail(error)
threading.excepthook = lambda thrown: thrown.exc_type is SystemExit or fail(thrown.exc_value)
# Once all threads have ended. The wrapper's own isn't waited for, and the script doesn't find it among its own.
atexit.register(end)
# From here on, the script's time counts.
pipe.write(b" ")
_thread.start_new_thread(stop_in_time, ())
# unittest and pickle look for the script's classes in the main module.
script = sys.modules["__main__"] = types.ModuleType("__main__")
script.pelmor = Pelmor()
exec(compile(payload["script"], "script", "exec"), vars(script))
`;
