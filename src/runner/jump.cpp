// Qt's painter leaves a drawing that is too large for its memory with longjmp, and goes on in parts. MinGW's setjmp notes a
// frame, for which longjmp then searches the stack, now and then forever: the window stood still. Without one it just jumps.
asm(R"(
    .globl __wrap__setjmp
__wrap__setjmp:
    xorl %edx, %edx
    jmp _setjmpex
)");
