// A command-line client of the radio control library. One run takes several commands:
//
//     echo 'correct horse' | wlanctl scan join Attic link

#define _DEFAULT_SOURCE

#include <inttypes.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <unistd.h>

#include "WlanCtl/Morvane80211API.h"

static MorvaneValueRef entry(MorvaneValueRef dictionary, const char* key) {
  return MorvaneDictionaryGet(dictionary, MorvaneTextKey(key));
}

static int64_t numberAt(MorvaneValueRef dictionary, const char* key) {
  int64_t number = 0;
  MorvaneValueGetInteger(entry(dictionary, key), &number);
  return number;
}

// A neighbour chooses the name of its network, and must not get to steer our terminal with it.
static void printText(MorvaneValueRef value) {
  size_t length = 0;
  const unsigned char* text = (const unsigned char*)MorvaneValueGetText(value, &length);
  for (size_t at = 0; at < length; ++at) {
    const bool isUpperControl = text[at] == 0xC2 && text[at + 1] < 0xA0;  // U+0080 to U+009F
    putchar(isUpperControl || text[at] < ' ' || text[at] == 0x7F ? '?' : text[at]);
    if (isUpperControl) ++at;
  }
}

// The first kind of key management (AKM) that the network offers tells the generations apart.
static const char* generationOf(MorvaneValueRef rsn) {
  enum { enterpriseSHA256 = 5, sae = 8, owe = 18 };
  int64_t first = 0;
  MorvaneValueGetInteger(MorvaneArrayGet(entry(rsn, "IE_KEY_RSN_AUTHSELS"), 0), &first);
  return first == owe ? "OWE" : first == sae || first == enterpriseSHA256 ? "WPA3" : "WPA2";
}

// Null for an open network.
static const char* securityOf(MorvaneValueRef network) {
  if (entry(network, "RSN_IE")) return generationOf(entry(network, "RSN_IE"));
  if (entry(network, "WPA_IE")) return "WPA";
  if (entry(network, "WEP")) return "WEP";
  const int64_t privacyBit = 0x10;
  return numberAt(network, "CAPABILITIES") & privacyBit ? "?" : NULL;
}

static void printNetwork(MorvaneValueRef network) {
  const char* security = securityOf(network);
  printf("%-17s  channel %3" PRId64 "  %4" PRId64 " dBm  %-4s  ", MorvaneValueGetText(entry(network, "BSSID"), NULL),
         numberAt(network, "CHANNEL"), numberAt(network, "RSSI"), security ? security : "open");
  printText(entry(network, "SSID_STR"));
  putchar('\n');
}

static void printInterfaces(MorvaneValueRef names, const char* kind) {
  for (size_t index = 0; index < MorvaneValueGetCount(names); ++index) {
    printf("%-9s %s\n", MorvaneValueGetText(MorvaneArrayGet(names, index), NULL), kind);
  }
}

static int32_t listInterfaces(Morvane80211Ref radio) {
  MorvaneValueRef infrastructure = NULL, others = NULL;
  const int32_t status = Morvane80211GetIfListCopy(radio, &infrastructure);
  Morvane80211GetVirtualIfListCopy(radio, &others);  // there need not be any
  printInterfaces(infrastructure, "infrastructure");
  printInterfaces(others, "virtual");
  MorvaneValueRelease(infrastructure);
  MorvaneValueRelease(others);
  return status;
}

static int32_t showLink(Morvane80211Ref radio) {
  const int32_t joined = 4;
  int32_t state = 0, rate = 0;
  int32_t status = Morvane80211Get(radio, MORVANE80211_IOC_STATE, 0, &state, sizeof state);
  if (status == 0 && state != joined) puts("not joined");
  if (status != 0 || state != joined) return status;

  MorvaneValueRef network = NULL;
  status = Morvane80211CopyCurrentNetwork(radio, &network);
  if (status == 0) status = Morvane80211Get(radio, MORVANE80211_IOC_RATE, 0, &rate, sizeof rate);
  if (status == 0) {
    printf("joined at %" PRId32 " Mbit/s: ", rate);
    printNetwork(network);
  }
  MorvaneValueRelease(network);
  return status;
}

static int32_t scan(Morvane80211Ref radio) {
  MorvaneValueRef networks = NULL;
  const int32_t status = Morvane80211Scan(radio, &networks, NULL);
  for (size_t index = 0; index < MorvaneValueGetCount(networks); ++index)
    printNetwork(MorvaneArrayGet(networks, index));
  MorvaneValueRelease(networks);
  return status;
}

// Asks for the network by name, which also finds one that hides it, and for each of its access points.
static int32_t scanFor(Morvane80211Ref radio, const char* ssid, MorvaneValueRef* networks) {
  MorvaneValueRef parameters = MorvaneValueCreateDictionary();
  MorvaneValueRef name = MorvaneValueCreateText(ssid, strlen(ssid));
  MorvaneValueRef no = MorvaneValueCreateBoolean(false);
  MorvaneDictionarySet(parameters, MorvaneTextKey("SSID_STR"), name);
  MorvaneDictionarySet(parameters, MorvaneTextKey("SCAN_MERGE"), no);
  const int32_t status = Morvane80211Scan(radio, networks, parameters);
  MorvaneValueRelease(no);
  MorvaneValueRelease(name);
  MorvaneValueRelease(parameters);
  return status;
}

// The password is a line of standard input, because every user of the machine can read a command line. At a terminal it
// is asked for, and not shown.
static int32_t joinWithPassword(Morvane80211Ref radio, MorvaneValueRef network) {
  if (isatty(STDIN_FILENO)) return Morvane80211Associate(radio, network, getpass("Password: "));
  char password[256] = "";
  if (!fgets(password, sizeof password, stdin)) fputs("wlanctl: no password on standard input\n", stderr);
  password[strcspn(password, "\n")] = '\0';
  return Morvane80211Associate(radio, network, password);
}

static bool hasPassword(MorvaneValueRef network) {
  const char* security = securityOf(network);
  return security && strcmp(security, "OWE") != 0;
}

// The strongest access point with a password, or else the strongest. A stranger may run an open one of the same name.
static MorvaneValueRef bestOf(MorvaneValueRef networks) {
  MorvaneValueRef best = MorvaneArrayGet(networks, 0);
  for (size_t index = 1; index < MorvaneValueGetCount(networks); ++index) {
    MorvaneValueRef other = MorvaneArrayGet(networks, index);
    const bool isStronger = numberAt(other, "RSSI") > numberAt(best, "RSSI");
    if (hasPassword(other) == hasPassword(best) ? isStronger : hasPassword(other)) best = other;
  }
  return best;
}

static int32_t join(Morvane80211Ref radio, const char* ssid) {
  MorvaneValueRef networks = NULL;
  int32_t status = scanFor(radio, ssid, &networks);
  MorvaneValueRef network = bestOf(networks);
  if (network) {
    status = hasPassword(network) ? joinWithPassword(radio, network) : Morvane80211Associate(radio, network, NULL);
    if (status == kM11SupplicantTimeoutErr) fputs("wlanctl: the password was not accepted\n", stderr);
  } else if (status == 0) {
    fprintf(stderr, "wlanctl: %s is not in range\n", ssid);
    status = kM11TimeoutErr;
  }
  MorvaneValueRelease(networks);
  return status;
}

static int32_t bindToFirstInterface(Morvane80211Ref radio) {
  MorvaneValueRef names = NULL;
  int32_t status = Morvane80211GetIfListCopy(radio, &names);
  if (status == 0) status = Morvane80211BindToInterface(radio, MorvaneValueGetText(MorvaneArrayGet(names, 0), NULL));
  MorvaneValueRelease(names);
  return status;
}

// A command has one of the two functions.
static const struct Command {
  const char* name;
  int32_t (*run)(Morvane80211Ref);
  int32_t (*runWithArgument)(Morvane80211Ref, const char*);
} commands[] = {
    {"interfaces", listInterfaces, NULL},      {"link", showLink, NULL}, {"scan", scan, NULL}, {"join", NULL, join},
    {"leave", Morvane80211Disassociate, NULL},
};

// Null unless `words` begin with a command and its argument. An empty name would stand for any network.
static const struct Command* commandAt(char** words) {
  const bool hasArgument = words[1] && *words[1];
  for (size_t index = 0; index < sizeof commands / sizeof *commands; ++index) {
    if (strcmp(words[0], commands[index].name) == 0 && (commands[index].run || hasArgument)) return &commands[index];
  }
  return NULL;
}

static bool areCommands(char** words) {
  for (const struct Command* command; *words; words += command->run ? 1 : 2) {
    if (!(command = commandAt(words))) return false;
  }
  return true;
}

int main(int count, char** arguments) {
  const bool needsHelp = count == 2 && strcmp(arguments[1], "--help") == 0;
  if (needsHelp || count < 2 || !areCommands(arguments + 1)) {
    fputs(
        "usage: wlanctl {interfaces | link | scan | join <SSID> | leave}...\n"
        "A network's password is read from standard input.\n",
        needsHelp ? stdout : stderr);
    return needsHelp ? EXIT_SUCCESS : 2;
  }

  setenv("MORVANE_LOG", "error", false);  // unless asked for, the library's log would drown our output

  Morvane80211Ref radio = NULL;
  const char* step = NULL;
  int32_t status = Morvane80211Open(&radio);
  if (status == 0) status = bindToFirstInterface(radio);
  for (char** word = arguments + 1; status == 0 && *word; ++word) {
    const struct Command* command = commandAt(word);
    step = command->name;
    status = command->run ? command->run(radio) : command->runWithArgument(radio, *++word);
  }
  Morvane80211Close(radio);

  if (!step) {
    fputs("wlanctl: there is no Wi-Fi interface that this program may use; is the radio running?\n", stderr);
  } else if (status != 0) {
    fprintf(stderr, "wlanctl: %s: %s (%" PRId32 ")\n", step, Morvane80211ErrToStr(status), status);
  }
  const bool isPrinted = fflush(stdout) == 0 && !ferror(stdout);
  if (!isPrinted) fputs("wlanctl: the output could not be written\n", stderr);
  return status == 0 && isPrinted ? EXIT_SUCCESS : EXIT_FAILURE;
}
