/*
 * Starts the game module and its settings, tags, fonts of text and engine hooks in small worlds
 * and compares what they then answer with fixed expectations. Most tests follow one path: they
 * prepare global state such as a config value, the command line or the Slate application, call the
 * code once or for a table of cases, and read the result back from the engine. Because that state
 * outlives a test body, several tests put it back at their end. The last test needs no world and
 * looks at the global allocation operators alone.
 */
#include "ModuleTypes.h"
#include "WorldFixture.h"

#include "AkAudioDevice.h"
#include "Containers/StringConv.h"
#include "Framework/Application/SlateApplication.h"
#include "HAL/FileManager.h"
#include "Input/Events.h"
#include "Input/KRVirtualKeyboardLibrary.h"
#include "Internationalization/StringTableRegistry.h"
#include "KRGameEngine.h"
#include "KRGameplayTags.h"
#include "KRGlobalSettings.h"
#include "KRVersionFunctionLibrary.h"
#include "LauncherInfo.h"
#include "Misc/App.h"
#include "Misc/CommandLine.h"
#include "Misc/ConfigCacheIni.h"
#include "Misc/FileHelper.h"
#include "Misc/NetworkVersion.h"
#include "Misc/Paths.h"
#include "Narrative/KRAssistantPuns.h"
#include "Settings/KRInputSettings.h"
#include "Settings/KRLocalizationSettings.h"
#include "Tessellaris.h"
#include "UI/KRNavigationConfig.h"
#include "World/KREnvironmentSettings.h"

#include <new>

class FModule : public FWorldFixture
{};

TEST_F(FModule, RegistersEveryCsvTableOfTheConfiguredFolder)
{
	FString Folder = FPaths::ProjectSavedDir() + TEXT("Tables");
	FFileHelper::SaveStringToFile(TEXT("Key,SourceString\nHello,Good day\n"), *(Folder / TEXT("Sub/Name.CSV")));
	// The extension decides what becomes a table: this file has the same columns as the other one,
	// yet no table named Other may come of it.
	FFileHelper::SaveStringToFile(TEXT("Key,SourceString\nHello,Good night\n"), *(Folder / TEXT("Other.txt")));
	// The setting is given as a path relative to the content folder, though the files were written
	// under the saved folder.
	FPaths::MakePathRelativeTo(Folder, *FPaths::ProjectContentDir());

	FString& Setting = ChangeDefaults<UKRLocalizationSettings>()->StringTablesFolder.Path;
	// Setting refers into the default object, so each assignment is what the next StartupModule
	// reads.
	Setting = Folder;
	FTessellarisModule().StartupModule();
	EXPECT_EQ(FText::FromStringTable(TEXT("Sub/Name"), TEXT("Hello")).ToString(), TEXT("Good day"));
	EXPECT_FALSE(FStringTableRegistry::Get().FindStringTable(TEXT("Other")));

	Setting = TEXT("NoSuchFolder");
	// Collecting begins after the first start, so the single line expected below belongs to the
	// second one.
	const FLogLines Lines;
	FTessellarisModule().StartupModule();
	EXPECT_EQ(Lines.Get().Num(), 1) << "a missing folder is one line";
}

TEST_F(FModule, GivesTheUserInterfaceItsNavigation)
{
	// The application has to exist before the module starts, since the module gives its navigation
	// to the running application.
	FSlateApplication::Create();
	FTessellarisModule().StartupModule();
	EXPECT_TRUE(FSlateApplication::Get().GetNavigationConfig()->bKeyNavigation);
	EXPECT_FALSE(FSlateApplication::Get().GetNavigationConfig().IsUnique()) << "not the one that the application had";
	EXPECT_EQ(FSlateApplication::Get().GetNavigationConfig()->GetNavigationActionFromKey(FKeyEvent(EKeys::Enter)), EUINavigationAction::Accept);
	FSlateApplication::Shutdown();
}

TEST_F(FModule, NamesNetModesAndEnumValues)
{
	// The names follow the values 0 to 3. Both the 4 just past them and the negative -1 end at
	// NM_MAX, so a number out of range still gets a name.
	const struct
	{
		int32 Mode;
		const TCHAR* Name;
	} Modes[] = { { 0, TEXT("NM_Standalone") }, { 1, TEXT("NM_DedicatedServer") }, { 2, TEXT("NM_ListenServer") }, { 3, TEXT("NM_Client") },
		{ 4, TEXT("NM_MAX") }, { -1, TEXT("NM_MAX") } };
	for (const auto& Mode : Modes)
	{
		EXPECT_EQ(FString(NetModeToString(Mode.Mode)), Mode.Name);
	}
	const UEnum* Enum = StaticEnum<EGameVersion>();
	// The name comes back without the enum's own name in front, as GV_Experimental and not
	// EGameVersion::GV_Experimental.
	EXPECT_EQ(EnumToStringInternal(Enum, 1), TEXT("GV_Experimental"));
	// The last argument is the answer for an unknown name. GV_ClosedBeta is found and gives 2, so
	// the 7 is ignored; GV_Nothing is not found and gives the 7 itself.
	EXPECT_EQ(StringToEnumInternal(Enum, TEXT("GV_ClosedBeta"), 7), 2);
	EXPECT_EQ(StringToEnumInternal(Enum, TEXT("GV_Nothing"), 7), 7);
}

TEST_F(FModule, ChoosesTheConveyorRendererFromSwitchOrSavedText)
{
	// A copy is needed, because Set overwrites the buffer that Get points to.
	const FString Before = FCommandLine::Get();
	// The saved text is a list of pairs in which the name is found whatever its capitals: a 0
	// chooses the legacy renderer, a 1 does not, and without an entry it is not chosen either. In
	// the last case the switch wins over a saved 1.
	const struct
	{
		const TCHAR* Switch;
		const TCHAR* Saved;
		bool bIsLegacy;
	} Cases[] = { { TEXT(""), TEXT(""), false }, { TEXT(""), TEXT("((\"CONVEYOR.useExperimental\", 0),(\"r.Other\", 1))"), true },
		{ TEXT(""), TEXT("((\"conveyor.UseExperimental\", 1))"), false },
		{ TEXT("-UseLegacyConveyorBelts"), TEXT("((\"conveyor.UseExperimental\", 1))"), true } };
	for (const auto& Case : Cases)
	{
		FCommandLine::Set(Case.Switch);
		SetConfig(TEXT("/Script/Tessellaris.KRGameUserSettings"), TEXT("mIntValues"), Case.Saved, GGameUserSettingsIni);
		EXPECT_EQ(UKRGameEngine::IsLegacyConveyorRendererChosen(), Case.bIsLegacy) << TCHAR_TO_UTF8(Case.Switch) << TCHAR_TO_UTF8(Case.Saved);
	}
	FCommandLine::Set(*Before);
}

TEST_F(FModule, TheEngineSpeaksToItsOwnBuildAndSilencesTheOldMap)
{
	EXPECT_EQ(FNetworkVersion::GetProjectVersion(), FApp::GetBuildVersion());

	FAkAudioDevice Device;
	// The device is in place before the world opens, so that it sees the stop that opening causes.
	// It lives on this stack, so the global pointer is cleared again before the test ends.
	FAkAudioDevice::SetDevice(&Device);
	OpenWorld();
	FAkAudioDevice::SetDevice(nullptr);
	EXPECT_EQ(Device.GetNumStops(), 1);
}

TEST_F(FModule, ListsHiddenTexturesWithTotalsBeyondFourGigabytes)
{
	FTestWorld& World = OpenWorld();
	const auto MakeTexture = [&World](const TCHAR* Name, int64 Size, int32 Group)
	{
		UTestTexture* Texture = NewObject<UTestTexture>(World.Get(), Name);
		Texture->Size = Size;
		Texture->LODGroup = TextureGroup(Group);
	};
	// The three sizes add up to 6 GB and 2 KB, more than 32 bits can hold. The 2 KB vanish in the
	// rounding to two decimals, hence 6144.00 MB in all and 3072.00 MB for the two of the UI
	// group.
	MakeTexture(TEXT("Small"), 2048, TEXTUREGROUP_UI);
	// The ll suffix makes the shift a 64-bit one; 3 << 30 is 3221225472, too much for an int32.
	MakeTexture(TEXT("Large"), 3ll << 30, TEXTUREGROUP_UI);
	// No texture group has the number 100, so the listing has to print INVALID instead of looking
	// up a name.
	MakeTexture(TEXT("Odd"), 3ll << 30, 100);

	// Words after the command must not keep it from being recognised.
	const FString Answer = World.Exec(TEXT("listhiddentextures with more words"));
	EXPECT_TRUE(Answer.Contains(TEXT("Total size: InMem= 6144.00 MB Count=3"))) << TCHAR_TO_UTF8(*Answer);
	EXPECT_TRUE(Answer.Contains(TEXT("Total TEXTUREGROUP_UI size: InMem= 3072.00 MB")));
	EXPECT_TRUE(Answer.Contains(TEXT("64x32 (2 KB), TEXTUREGROUP_UI")));
	EXPECT_TRUE(Answer.Contains(TEXT("64x32 (3145728 KB), INVALID")));
	EXPECT_LT(Answer.Find(TEXT("Large")), Answer.Find(TEXT("Small"))) << "largest first";
}

TEST_F(FModule, GlobalSettingsStayAndNeverFail)
{
	UKREnvironmentSettings* Settings = UKRGlobalSettings::GetEnvironmentSettingsCDO();
	ASSERT_TRUE(Settings);
	// A full purge destroys whatever nothing refers to. The same pointer afterwards shows that the
	// settings are kept alive and were not loaded a second time.
	CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS, true);
	EXPECT_EQ(UKRGlobalSettings::GetEnvironmentSettingsCDO(), Settings);
	EXPECT_TRUE(UKRGlobalSettings::GetFactorySettingsCDO());
	EXPECT_TRUE(UKRGlobalSettings::GetDropPodSettingsCDO());
	EXPECT_TRUE(UKRGlobalSettings::GetHardDriveSettingsCDO());
}

TEST_F(FModule, InputTagsAreThereWithTheirSettings)
{
	GetDefault<UKRInputSettings>();
	EXPECT_EQ(FKRGameplayTags::Input.PlayerActions_Hotbar_Shortcut10.ToString(), TEXT("Input.PlayerActions.Hotbar.Shortcut10"));
	EXPECT_EQ(FKRGameplayTags::OnboardingStep.OnboardingComplete.ToString(), TEXT("OnboardingStep.OnboardingComplete"));

	// Every field is one tag, and none was forgotten.
	const auto AreAllValid = [](const auto& Tags)
	{
		// Reads the struct as a plain array of tags, which works only while it has no member of
		// another type. A new field is covered without a change here.
		const TArrayView<const FGameplayTag> All(reinterpret_cast<const FGameplayTag*>(&Tags), sizeof(Tags) / sizeof(FGameplayTag));
		TSet<FGameplayTag> Different;
		for (const FGameplayTag& Tag : All)
		{
			Different.Add(Tag);
		}
		// Two fields with the same tag make the set smaller than the array, for instance 2 against
		// 3. A single forgotten field would not, as its empty tag is different from the others, so
		// the empty tag is looked for as well.
		return Different.Num() == All.Num() && !Different.Contains(FGameplayTag());
	};
	EXPECT_TRUE(AreAllValid(FKRGameplayTags::Input));
	EXPECT_TRUE(AreAllValid(FKRGameplayTags::OnboardingStep));
}

TEST_F(FModule, KnowsTheReleaseChannelByTheLaunchersName)
{
	// BrassmeadowsNightly begins like brassmeadows and is still experimental, so a shared
	// beginning does not settle the channel. A name that fits nothing gives GV_Other.
	const struct
	{
		const TCHAR* Artifact;
		EGameVersion Version;
	} Cases[] = { { TEXT("main"), EGameVersion::GV_Main }, { TEXT("BRASSMEADOWSea"), EGameVersion::GV_Main }, { TEXT("brassmeadows"), EGameVersion::GV_Main },
		{ TEXT("Experimental"), EGameVersion::GV_Experimental }, { TEXT("BrassmeadowsNightly"), EGameVersion::GV_Experimental },
		{ TEXT("somebody else's"), EGameVersion::GV_Other }, { TEXT(""), EGameVersion::GV_Other } };
	for (const auto& Case : Cases)
	{
		GLauncherArtifact = Case.Artifact;
		EXPECT_EQ(UKRVersionFunctionLibrary::GetGameVersion(), Case.Version) << TCHAR_TO_UTF8(Case.Artifact);
	}
	GLauncherArtifact.Empty();
}

TEST_F(FModule, OnlyTheLatestCallerHearsOfTheKeyboard)
{
	FSlateApplication::Create();
	UTestListener* First = NewObject<UTestListener>();
	UTestListener* Second = NewObject<UTestListener>();
	FKROnVirtualKeyboardClosedDelegate Closed;
	Closed.BindDynamic(First, &UTestListener::OnKeyboardClosed);
	UKRVirtualKeyboardLibrary::ShowVirtualKeyboard(FText::FromString(TEXT("12")), Closed, EKRVirtualKeyboardType::NUMBER);
	Closed.BindDynamic(Second, &UTestListener::OnKeyboardClosed);
	// The second request comes while the first is still open and takes over its entry. The type 9
	// is no value of the enum, so the number keyboard of the first request stays.
	UKRVirtualKeyboardLibrary::ShowVirtualKeyboard(FText::FromString(TEXT("34")), Closed, EKRVirtualKeyboardType(9));

	const TSharedPtr<IVirtualKeyboardEntry> Entry = FSlateApplication::Get().GetVirtualKeyboardEntry();
	EXPECT_EQ(Entry->GetText().ToString(), TEXT("34"));
	EXPECT_EQ(Entry->GetVirtualKeyboardType(), Keyboard_Number) << "an unknown type changes nothing";
	// Of the three reports only the accepted and the canceled one reach the listener; an update
	// while typing is passed on to nobody.
	Entry->SetTextFromVirtualKeyboard(FText::FromString(TEXT("345")), ETextEntryType::TextEntryUpdated);
	Entry->SetTextFromVirtualKeyboard(FText::FromString(TEXT("3456")), ETextEntryType::TextEntryAccepted);
	Entry->SetTextFromVirtualKeyboard(FText::FromString(TEXT("")), ETextEntryType::TextEntryCanceled);
	EXPECT_EQ(First->KeyboardTexts.Num(), 0);
	EXPECT_EQ(Second->KeyboardTexts, (TArray<FString>{ TEXT("accepted 3456"), TEXT("canceled ") }));
	FSlateApplication::Shutdown();
}

TEST_F(FModule, EveryPunGetsItsTurn)
{
	TSet<FString> Told;
	// With 100 puns and an even random choice, a given one would be missed 10000 times with a
	// chance of about e to the power of -100, so a failure means a pun that cannot be picked. A
	// pun listed twice fails too, because the set counts it once.
	for (int32 Index = 0; Index < 10000; ++Index)
	{
		Told.Add(PickAssistantPun());
	}
	EXPECT_EQ(Told.Num(), GetAssistantPuns().Num());
}

TEST(ModuleMemory, EmptyAndAlignedBlocksAreReal)
{
	// Both empty blocks are held at the same time, so they must have different addresses, and two
	// null pointers would fail as well.
	void* Empty = ::operator new(0);
	void* Another = ::operator new[](0, std::nothrow);
	EXPECT_NE(Empty, Another);
	EXPECT_EQ(UPTRINT(Empty) % 16, 0u);
	// An alignment of 256 is beyond what plain new promises, so the block is requested with its
	// alignment and has to be given back with the same one.
	void* Aligned = ::operator new(100, std::align_val_t(256));
	EXPECT_EQ(UPTRINT(Aligned) % 256, 0u);
	::operator delete(Aligned, std::align_val_t(256));
	::operator delete[](Another);
	::operator delete(Empty);
}
