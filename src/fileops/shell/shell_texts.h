// The texts of the desktop's commands, by name.
#pragma once

namespace shell::text {
constexpr int kBrowse = 103, kPackFiles = 105, kNoProgramSelected = 132, kIsProgram = 133,
              kProgramNotFound = 134, kSaveAssociation = 143, kNone = 667;
constexpr int kFiles = 1088, kView = 1089, kCopyHere = 1091, kRename = 1092, kMoveHere = 1093, kDelete = 1094,
              kShowProperties = 1095, kCreateShortcut = 1097;
constexpr int kConnect = 1156, kUserName = 1177, kPassword = 1178, kCopyFailed = 1335, kMoveFailed = 1336;
constexpr int kAccessDenied = 1372, kLockedBy = 1373, kNotLocked = 1374, kFillInAction = 1412,
              kReallyDeleteAction = 1413, kNew = 1439, kCancel = 4002;
constexpr int kNoLocalFiles = 31106;
constexpr int kNotUnpacked = 31107;
constexpr int kOpen = 31108;
constexpr int kOpenWith = 31109;
constexpr int kFind = 31110;
constexpr int kCut = 31111;
constexpr int kCopy = 31112;
constexpr int kPaste = 31113;
constexpr int kEject = 31114;
constexpr int kDisconnect = 31115;
constexpr int kRestore = 31116;
constexpr int kEmptyTrash = 31117;
constexpr int kReallyEmpty = 31118;
constexpr int kReallyDeleteOne = 31119;
constexpr int kReallyDeleteSeveral = 31120;
constexpr int kNotRestorable = 31121;
constexpr int kTextDocument = 31122;
constexpr int kToolMissing = 31123;
constexpr int kToolFailed = 31124;
constexpr int kProperties = 31125;
constexpr int kGeneral = 31126;
constexpr int kPermissions = 31127;
constexpr int kSharing = 31128;
constexpr int kName = 31129;
constexpr int kType = 31130;
constexpr int kFolder = 31131;
constexpr int kSize = 31132;
constexpr int kModified = 31133;
constexpr int kAccessed = 31134;
constexpr int kLinkTarget = 31135;
constexpr int kFreeSpace = 31136;
constexpr int kContains = 31137;
constexpr int kFilesAndFolders = 31138;
constexpr int kBytes = 31139;
constexpr int kCounting = 31140;
constexpr int kFolderType = 31141;
constexpr int kOrigin = 31143;
constexpr int kOwner = 31144;
constexpr int kGroup = 31145;
constexpr int kOwnerRow = 31146;
constexpr int kGroupRow = 31147;
constexpr int kOthersRow = 31148;
constexpr int kRead = 31149;
constexpr int kWrite = 31150;
constexpr int kExecute = 31151;
constexpr int kSetUser = 31152;
constexpr int kSetGroup = 31153;
constexpr int kSticky = 31154;
constexpr int kUserRow = 31155;
constexpr int kNamedGroupRow = 31156;
constexpr int kAddUser = 31157;
constexpr int kAddGroup = 31158;
constexpr int kRemove = 31159;
constexpr int kMixed = 31160;
constexpr int kNoSuchAccount = 31161;
constexpr int kRightsNotChanged = 31162;
constexpr int kNoAuditing = 31163;
constexpr int kShareFolder = 31164;
constexpr int kShareName = 31165;
constexpr int kBadShareName = 31166;
constexpr int kConnectCaption = 31167;
constexpr int kAddress = 31168;
constexpr int kBadAddress = 31169;
constexpr int kDisconnectCaption = 31170;
constexpr int kNothingConnected = 31171;
constexpr int kRunAs = 31172;
constexpr int kNotStarted = 31173;
constexpr int kNotSaved = 31174;
constexpr int kBadVerb = 31175;
constexpr int kBadExtension = 31176;
constexpr int kNoPlugin = 31177;
constexpr int kWithExtension = 31180;
constexpr int kAssociateWith = 31181;
constexpr int kNewType = 31182;
constexpr int kEditType = 31183;
constexpr int kIconFile = 31184;
constexpr int kAction = 31185;
constexpr int kDescription = 31186;
constexpr int kCommand = 31187;
constexpr int kChangeIcon = 31188;
constexpr int kOpenCommand = 31189;
constexpr int kOtherActions = 31190;
constexpr int kNewAction = 31191;
constexpr int kEditAction = 31192;
constexpr int kSetDefault = 31193;
constexpr int kOnlyOwnerMay = 31194, kVolumeReadOnly = 31195, kVolumeKeepsNone = 31196, kEntryChanged = 31197,
              kErrorNumber = 31198, kListNotReceived = 31199, kRightsOfTarget = 31178;
}  // namespace shell::text
