/*
 * Checks that the game's user settings reach what they control: the video mode, the frame rate,
 * the choice of graphics interface, the audio engine and the materials of a world. Some tests make
 * settings of their own with Start, others use the ones that Settings returns. Much of what they
 * change belongs to the whole process, such as the command line, the audio device and the list of
 * resolutions, so these tests put it back at their end, and what Start reads has to be set before
 * it.
 */
#include "UserSettingsFixture.h"

#include "AkAudioDevice.h"
#include "Camera/PlayerCameraManager.h"
#include "Character/KRCameraModifierLimitFOV.h"
#include "Containers/StringConv.h"
#include "Engine/GameEngine.h"
#include "Engine/GameInstance.h"
#include "Engine/LocalPlayer.h"
#include "Factory/KRFactorySettings.h"
#include "GameFramework/PlayerController.h"
#include "HAL/IConsoleManager.h"
#include "KRGlobalSettings.h"
#include "Kismet/KismetSystemLibrary.h"
#include "Materials/MaterialParameterCollection.h"
#include "Materials/MaterialParameterCollectionInstance.h"
#include "Misc/App.h"
#include "Misc/CommandLine.h"

TEST_F(FUserSettings, KeepAVideoModeToReturnTo)
{
	UKismetSystemLibrary::SetSupportedFullscreenResolutions({ { 1920, 1080 }, { 2560, 1440 } });
	const TStrongObjectPtr<UKRGameUserSettings> Own = Start();
	const auto Mode = [&] { return Own->GetScreenResolution().X; };
	const auto Choose = [&](int32 Width, int32 Height)
	{
		// The resolution is only noted here; applying it fits it to what the screen supports.
		Own->SetScreenResolution({ Width, Height });
		Own->ApplyResolutionSettings(false);
	};
	// 2000 by 1100 is 80 and 20 away from the first mode but 560 and 340 from the second.
	Choose(2000, 1100);
	EXPECT_EQ(Mode(), 1920) << "the nearest one of the screen";
	Own->ConfirmVideoMode();
	Choose(2560, 1440);
	EXPECT_TRUE(Own->IsStableVideoModeDirty());
	Own->ConfirmVideoMode();
	// 1920 was confirmed first and 2560 after it. Confirming keeps the mode before as the one to
	// return to, so this goes back to 1920.
	Own->ResetVideoModeToLatestStable();
	EXPECT_EQ(Mode(), 1920) << "the one that was confirmed before";

	SetConsoleVariable(TEXT("r.FullScreenMode"), TEXT("0"));
	Own->ForceSetOptionValue(TEXT("r.FullScreenMode"), FVariant(1), nullptr);
	Own->ToggleFullscreenMode();
	EXPECT_FALSE(Own->IsStableVideoModeDirty());
	// The same size that became 1920 above is now kept as it is.
	Choose(2000, 1100);
	EXPECT_EQ(Mode(), 2000) << "a window can have any size";
	// The list is shared by the whole process, so it is emptied again for the tests that follow.
	UKismetSystemLibrary::SetSupportedFullscreenResolutions({});
}

TEST_F(FUserSettings, LimitTheFrameRateOfClientsButNotOfServers)
{
	FTestWorld& Server = OpenWorld(TEXT("/Game/Maps/Start"));
	FTestWorld& Client = OpenClient(Server);
	Settings().ForceSetOptionValue(TEXT("t.MaxFPS"), FVariant(75), nullptr);
	UGameEngine& Engine = *CastChecked<UGameEngine>(GEngine);
	for (FTestWorld* const World : { &Server, &Client })
	{
		// The engine asks its own game instance which world is played. Each world takes that place
		// for one round, and the guard puts the old instance back at the end of it.
		const TGuardValue<TObjectPtr<UGameInstance>> Played(Engine.GameInstance, World->GetGameInstance());
		EXPECT_EQ(Engine.GetMaxTickRate(0.f) == 75.f, World == &Client);
	}
}

TEST_F(FUserSettings, KnowWhoHasChosenTheGraphicsInterface)
{
	// Copied into a string, because Get returns a pointer into the buffer that Set overwrites
	// below.
	const FString Line = FCommandLine::Get();
	const FString Running = FApp::GetGraphicsRHI();
	SetConfig(TEXT("D3DRHIPreference"), TEXT("bPreferD3D12InGame"), TEXT("True"), GGameUserSettingsIni);
	SetConfig(TEXT("/Script/WindowsTargetPlatform.WindowsTargetSettings"), TEXT("DefaultGraphicsRHI"), TEXT(""), GEngineIni);
	const struct
	{
		EGraphicsAPI Configured;
		const TCHAR* Running;
		const TCHAR* Switch;
		// Set if something other than the configuration decides. A switch counts even if it names
		// the configured interface, and of two switches -vulkan wins over -dx12. The name of the
		// running one is compared by case: "vulkan" is not known as Vulkan and gives DX11.
		TOptional<EGraphicsAPI> Forced;
	} Cases[] = { { EGraphicsAPI::EGR_DX12, TEXT("DirectX 12 (SM6)"), TEXT(""), {} },
		{ EGraphicsAPI::EGR_DX12, TEXT("Vulkan"), TEXT(""), EGraphicsAPI::EGR_Vulkan }, { EGraphicsAPI::EGR_Vulkan, TEXT("Vulkan"), TEXT(""), {} },
		{ EGraphicsAPI::EGR_Vulkan, TEXT("vulkan"), TEXT(""), EGraphicsAPI::EGR_DX11 }, { EGraphicsAPI::EGR_DX11, TEXT("DirectX 11"), TEXT(""), {} },
		{ EGraphicsAPI::EGR_DX11, TEXT("DirectX 11"), TEXT("-dx11"), EGraphicsAPI::EGR_DX11 },
		{ EGraphicsAPI::EGR_DX11, TEXT("DirectX 11"), TEXT("-dx12 -vulkan"), EGraphicsAPI::EGR_Vulkan } };
	for (const auto& Case : Cases)
	{
		// Configuration, running interface and switch all have to be in place before Start makes
		// the settings that are asked.
		Settings().SetCurrentConfigGraphicsAPI(Case.Configured);
		FApp::SetGraphicsRHI(Case.Running);
		FCommandLine::Set(Case.Switch);
		const TStrongObjectPtr<UKRGameUserSettings> Own = Start();
		EXPECT_EQ(Own->GetCurrentConfigGraphicsAPI(), Case.Configured);
		// No case forces DX12, so finding it afterwards shows that the variable was left alone
		// when nothing is forced.
		EGraphicsAPI Forced = EGraphicsAPI::EGR_DX12;
		EXPECT_EQ(Own->GetForcedGraphicsAPI(Forced), Case.Forced.IsSet()) << TCHAR_TO_UTF8(Case.Running) << TCHAR_TO_UTF8(Case.Switch);
		EXPECT_EQ(Forced, Case.Forced.Get(EGraphicsAPI::EGR_DX12));
	}
	FCommandLine::Set(*Line);
	FApp::SetGraphicsRHI(Running);
}

TEST_F(FUserSettings, SendEachAudioOptionToTheAudioEngine)
{
	FAkAudioDevice Device;
	// Before Start, which already sends the configured volume of 0.8 to the device.
	FAkAudioDevice::SetDevice(&Device);
	const TStrongObjectPtr<UKRGameUserSettings> Own = Start();
	EXPECT_FLOAT_EQ(Device.GetGlobalParameters().FindRef(TEXT("MusicVolume")), 0.8f);
	Own->SetFloatOptionValue(TEXT("RTPC.MusicVolume"), 0.25f);
	EXPECT_EQ(Device.GetGlobalParameters().FindRef(TEXT("MusicVolume")), 0.25f) << "heard at once";
	Own->SetBoolOptionValue(TEXT("RTPC.NightMode"), true);
	EXPECT_EQ(Device.GetGlobalParameters().FindRef(TEXT("NightMode")), 1.f);
	// The 0.25 was heard without being applied, so going back has to send the old volume again.
	Own->RevertUnsavedChanges();
	EXPECT_FLOAT_EQ(Device.GetGlobalParameters().FindRef(TEXT("MusicVolume")), 0.8f);

	const FLogLines Log;
	// No such option exists; its value is an empty variant, whose type is 0.
	Own->UpdateAudioOption(TEXT("RTPC.Nothing"));
	EXPECT_TRUE(Log.Contains(TEXT("RTPC option 'RTPC.Nothing' has unsupported Type '0'.")));
	// The device lives on the stack of this test, so the global pointer must not outlast it.
	FAkAudioDevice::SetDevice(nullptr);
}

TEST_F(FUserSettings, ReachTheMaterialsOfEachWorld)
{
	FTestWorld& World = OpenWorld(TEXT("/Game/Maps/Start"), { NM_Standalone });
	UKRGameUserSettings& Own = Settings();
	const auto GetScale = [&]
	{
		float Scale = 0.f;
		// Read anew from the world's own instance of the collection at each call, since each world
		// holds its own values.
		World->GetParameterCollectionInstance(UKRGlobalSettings::GetFactorySettingsCDO()->mPaniniProjectionCollection)
			->GetScalarParameterValue(TEXT("Scale"), Scale);
		return Scale;
	};
	EXPECT_EQ(GetScale(), 0.5f);
	Own.ForceSetOptionValue(TEXT("KR.FirstPersonFOVModifier"), FVariant(0.75f), nullptr);
	EXPECT_EQ(GetScale(), 0.75f);
	FString Error;
	// The limit is a camera modifier, so it takes a player with a camera manager to carry it.
	const APlayerController* Player = World.GetGameInstance()->CreateLocalPlayer(0, Error, true)->PlayerController;
	auto* Limit = CastChecked<UKRCameraModifierLimitFOV>(Player->PlayerCameraManager->AddNewCameraModifier(UKRCameraModifierLimitFOV::StaticClass()));
	Limit->SetTargetFOV(60.f);
	// The forced option above reached the world by itself, but a new limit on the camera shows
	// only after this update.
	Own.UpdateFOVScalingForWorld(World);
	EXPECT_EQ(GetScale(), 1.f) << "the limit suppresses it";

	const auto GetColour = [&]
	{
		FLinearColor Colour = FLinearColor::Transparent;
		World->GetParameterCollectionInstance(Own.GetHologramMaterialCollectionAsset())->GetVectorParameterValue(TEXT("HologramSoftClearance"), Colour);
		return Colour;
	};
	const FLinearColor Configured = GetColour();
	EXPECT_EQ(Configured, FLinearColor(1.f, 0.8f, 0.1f, 1.f));
	// Only changes the settings; the world keeps the old colour until the colours are applied to
	// it. The vector has no alpha, which becomes 1.
	Own.SetSoftClearanceHologramColour(FVector(1, 0.5, 0));
	EXPECT_EQ(GetColour(), Configured);
	Own.ApplyHologramColoursToCollectionParameterInstance(World);
	EXPECT_EQ(GetColour(), FLinearColor(1.f, 0.5f, 0.f, 1.f));
	// These settings were not made by this test with Start, so the colour found at the beginning
	// is put back.
	Own.SetSoftClearanceHologramColour(FVector(1, 0.8, 0.1));
}
