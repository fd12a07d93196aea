#include "platform/errors/ErrorNumber.h"

#include <algorithm>
#include <cerrno>
#include <utility>

namespace platform {
namespace {

struct KnownError {
  std::int32_t number;
  int hostNumber;  // It is 0 if the host has no such error.
  const char* text;
};

constexpr KnownError knownErrors[] = {
    {1, EPERM, "Operation not permitted"},
    {2, ENOENT, "No such file or directory"},
    {3, ESRCH, "No such process"},
    {4, EINTR, "Interrupted system call"},
    {5, EIO, "Input/output error"},
    {6, ENXIO, "Device not configured"},
    {7, E2BIG, "Argument list too long"},
    {8, ENOEXEC, "Not an executable format"},
    {9, EBADF, "Bad file descriptor"},
    {10, ECHILD, "No child processes"},
    {11, EDEADLK, "Resource deadlock avoided"},
    {12, ENOMEM, "Cannot allocate memory"},
    {13, EACCES, "Permission denied"},
    {14, EFAULT, "Bad address"},
    {15, ENOTBLK, "Block device required"},
    {16, EBUSY, "Resource busy"},
    {17, EEXIST, "File exists"},
    {18, EXDEV, "Cross-device link"},
    {19, ENODEV, "Operation not supported by device"},
    {20, ENOTDIR, "Not a directory"},
    {21, EISDIR, "Is a directory"},
    {22, EINVAL, "Invalid argument"},
    {23, ENFILE, "Too many open files in system"},
    {24, EMFILE, "Too many open files"},
    {25, ENOTTY, "Inappropriate request for device"},
    {26, ETXTBSY, "Text file busy"},
    {27, EFBIG, "File too large"},
    {28, ENOSPC, "No space left on device"},
    {29, ESPIPE, "Illegal seek"},
    {30, EROFS, "Read-only file system"},
    {31, EMLINK, "Too many links"},
    {32, EPIPE, "Broken pipe"},
    {33, EDOM, "Argument out of domain"},
    {34, ERANGE, "Result too large"},
    {35, EAGAIN, "Resource temporarily unavailable"},
    {36, EINPROGRESS, "Operation now in progress"},
    {37, EALREADY, "Operation already in progress"},
    {38, ENOTSOCK, "Not a socket"},
    {39, EDESTADDRREQ, "Destination address required"},
    {40, EMSGSIZE, "Message too long"},
    {41, EPROTOTYPE, "Protocol wrong type for socket"},
    {42, ENOPROTOOPT, "Protocol not available"},
    {43, EPROTONOSUPPORT, "Protocol not supported"},
    {44, ESOCKTNOSUPPORT, "Socket type not supported"},
    {45, ENOTSUP, "Operation not supported"},
    {46, EPFNOSUPPORT, "Protocol family not supported"},
    {47, EAFNOSUPPORT, "Address family not supported"},
    {48, EADDRINUSE, "Address already in use"},
    {49, EADDRNOTAVAIL, "Cannot assign requested address"},
    {50, ENETDOWN, "Network is down"},
    {51, ENETUNREACH, "Network is unreachable"},
    {52, ENETRESET, "Network dropped connection on reset"},
    {53, ECONNABORTED, "Connection aborted"},
    {54, ECONNRESET, "Connection reset by peer"},
    {55, ENOBUFS, "No buffer space available"},
    {56, EISCONN, "Socket is already connected"},
    {57, ENOTCONN, "Socket is not connected"},
    {58, ESHUTDOWN, "Cannot send after socket shutdown"},
    {59, ETOOMANYREFS, "Too many references"},
    {60, ETIMEDOUT, "Operation timed out"},
    {61, ECONNREFUSED, "Connection refused"},
    {62, ELOOP, "Too many levels of symbolic links"},
    {63, ENAMETOOLONG, "File name too long"},
    {64, EHOSTDOWN, "Host is down"},
    {65, EHOSTUNREACH, "No route to host"},
    {66, ENOTEMPTY, "Directory not empty"},
    {67, 0, "Too many processes"},
    {68, EUSERS, "Too many users"},
    {69, EDQUOT, "Disk quota exceeded"},
    {70, ESTALE, "Stale file handle"},
    {71, EREMOTE, "Object is remote"},
    {72, 0, "Malformed remote call"},
    {73, 0, "Remote call of the wrong version"},
    {74, 0, "Remote program not available"},
    {75, 0, "Remote program of the wrong version"},
    {76, 0, "Remote procedure not available"},
    {77, ENOLCK, "No locks available"},
    {78, ENOSYS, "Function not implemented"},
    {79, 0, "Inappropriate file type"},
    {80, 0, "Authentication error"},
    {81, 0, "Authentication required"},
    {82, 0, "Device power is off"},
    {83, 0, "Device error"},
    {84, EOVERFLOW, "Value too large for its type"},
    {85, 0, "Damaged executable"},
    {86, 0, "Executable for another processor"},
    {87, 0, "Library of the wrong version"},
    {88, 0, "Damaged object file"},
    {89, ECANCELED, "Operation cancelled"},
    {90, EIDRM, "Identifier removed"},
    {91, ENOMSG, "No message of desired type"},
    {92, EILSEQ, "Illegal byte sequence"},
    {93, 0, "Attribute not found"},
    {94, EBADMSG, "Bad message"},
    {95, EMULTIHOP, "Multihop attempted"},
    {96, ENODATA, "No data available"},
    {97, ENOLINK, "Link has been severed"},
    {98, ENOSR, "Out of stream resources"},
    {99, ENOSTR, "Not a stream"},
    {100, EPROTO, "Protocol error"},
    {101, ETIME, "Timer expired"},
    {102, 0, "Operation not supported on socket"},
    {103, 0, "Policy not found"},
    {104, ENOTRECOVERABLE, "State not recoverable"},
    {105, EOWNERDEAD, "Previous owner died"},
    {106, 0, "Output queue is full"},
};

constexpr std::pair<std::int32_t, std::string_view> kernelReturns[] = {
    {kernel::success, "success"},
    {kernel::error, "general driver error"},
    {kernel::noMemory, "no memory"},
    {kernel::noResources, "no resources"},
    {kernel::noDevice, "no such device"},
    {kernel::badArgument, "invalid argument"},
    {kernel::unsupported, "unsupported function"},
    {kernel::notOpen, "device not open"},
    {kernel::busy, "device busy"},
    {kernel::noSpace, "no space for data"},
    {kernel::messageTooLarge, "message too large"},
    {kernel::aborted, "operation aborted"},
};

thread_local std::int32_t threadError = 0;

}  // namespace

const char* knownErrorText(std::int32_t number) {
  const auto* known = std::ranges::find(knownErrors, number, &KnownError::number);
  return known != std::end(knownErrors) ? known->text : nullptr;
}

std::string errorText(std::int32_t number) {
  const auto* text = knownErrorText(number);
  return text != nullptr ? text : "Unknown error: " + std::to_string(number);
}

std::string_view kernelReturnText(std::int32_t code) {
  for (const auto& [known, text] : kernelReturns) {
    if (known == code) return text;
  }
  return "unknown error code";
}

std::int32_t errorFromHost(int hostNumber) {
  if (hostNumber == 0) return 0;
  const auto* known = std::ranges::find(knownErrors, hostNumber, &KnownError::hostNumber);
  return known != std::end(knownErrors) ? known->number : errors::inputOutput;
}

std::int32_t lastError() { return threadError; }

void setLastError(std::int32_t number) { threadError = number; }

}  // namespace platform
