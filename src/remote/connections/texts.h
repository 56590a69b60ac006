// The texts that connections and the queue show, by name, and the boxes that show them.
#pragma once

#include <string>

#include "fileops/file_texts.h"
#include "foundation/texts.h"
#include "foundation/work/operation_host.h"

namespace remote {

namespace text {
constexpr int kTargetExists = 12, kNoWindow = 116, kNewTitle = 131, kChange = 140, kNoFilesFound = 611;
constexpr int kTargetPath = 1152, kConnect = 1156, kDisconnect = 1157, kConnectFailed = 1158;
constexpr int kSaveSession = 1168, kNeedsSecondConnection = 1169, kSameConnection = 1170, kEmail = 1173;
constexpr int kDisconnectAborted = 1174, kDisconnectFailed = 1175;
constexpr int kUserName = 1177, kPassword = 1178, kAccount = 1179, kCannotCreate = 1180;
constexpr int kOverwriteButtons = 1181, kNewName = 1182, kResumeButtons = 1233, kResume = 1255,
              kResumeAll = 1256;
constexpr int kDownloadTo = 1183, kDownload = 1184, kDownloadInBackground = 1185, kDownloadError = 1186;
constexpr int kUploadAs = 1187, kUpload = 1188, kUploadInBackground = 1189;
constexpr int kDeleteInBackground = 1190, kDelete = 1191, kDeleteTree = 1192, kNotDeleted = 1193;
constexpr int kResumeOneOnly = 1194, kLocalName = 1195, kNoResume = 1196, kNothingToResume = 1197;
constexpr int kRenameFailed = 1198, kRenameTo = 1199;
constexpr int kRemoteCopy = 1200, kFolderNotFound = 1201, kContinue = 1202, kFolderNotRead = 1203,
              kCopyTo = 1204;
constexpr int kSendCommand = 1206, kGetDirectory = 1207, kTextMasks = 1208;
constexpr int kNameAndHostNeeded = 1211, kNameInUse = 1212, kNoHostSelected = 1213, kThreadDownload = 1214;
constexpr int kBusy = 1225, kModeNotChanged = 1228, kUploadBack = 1229, kKeepChanged = 1230,
              kOtherCase = 1231;
constexpr int kReconnect = 1234, kTransferAborted = 1235, kRemoteCopyFailed = 1236, kCloseConnection = 1238;
constexpr int kListingNotUnderstood = 1239, kLowerCase = 1240, kPreserveDates = 1241, kDownloadLater = 1242;
constexpr int kListingIncomplete = 30290, kDoubtfulHost = 30291, kChangedSince = 30292,
              kChangedNotDeleted = 30298, kOlderThanSource = 30299;
constexpr int kUserNameFor = 30293, kPasswordFor = 30294, kKeepDeclined = 30300, kUploadError = 30301,
              kLeftOut = 30302, kNotDone = 30303, kNotReplaced = 30304;
constexpr int kListFile = 1243, kBadLocalName = 1249, kBinaryAsText = 1252;
constexpr int kLocalFileExists = 1253, kLocalFileButtons = 1254;
constexpr int kAutoDetect = 1365, kDefineType = 1366, kDefineTypeQuestion = 1370, kImportTypes = 1376;
constexpr int kUploadFailed = 1218, kChangeAttributes = 5041, kNoTemporaryFile = 1129;
constexpr int kErrorCaption = 1402, kSaveTargetInList = 1431;
constexpr int kPaused = 1470, kReady = 1471, kAddUrl = 1472, kAddDownloads = 1473, kAddCopies = 1474;
constexpr int kAddMoves = 1475, kAddUploads = 1476, kRemoveLines = 1477, kMainWindowBusy = 1478;
constexpr int kEditList = 1479, kPause = 1480, kStart = 1481, kSkipCurrent = 1483;
}  // namespace text

constexpr char kFtpCaption[] = "ftp";

inline void Warn(OperationHost& host, std::string text, std::string caption = kFtpCaption) {
  host.Box({.text = std::move(text), .caption = std::move(caption), .icon = BoxIcon::Warning});
}
inline void Warn(OperationHost& host, int text, std::string caption = kFtpCaption) {
  Warn(host, LoadLangString(text), std::move(caption));
}
inline int AskYesNo(OperationHost& host, std::string text, std::string caption = kFtpCaption,
                    BoxButtons buttons = BoxButtons::YesNo) {
  return host.Box({std::move(text), std::move(caption), buttons, BoxIcon::Question});
}

}  // namespace remote
