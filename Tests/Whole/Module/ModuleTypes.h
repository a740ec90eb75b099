/*
 * Classes that tests put in place of the game's own to count calls, record events and choose
 * answers. Some take their answers from members or static switches that a test sets beforehand,
 * others keep what happened in public members that it reads afterwards. They stand in a header
 * because the reflection macros need generated code.
 */
#pragma once

#include "Engine/Texture.h"
#include "KRGameInstance.h"
#include "Server/KRDedicatedServerInterface.h"
#include "Subsystems/GameInstanceSubsystem.h"
#include "UI/KRErrorMessage.h"
#include "ModuleTypes.generated.h"

UCLASS()
class UTestErrorA : public UKRErrorMessage
{
	GENERATED_BODY()
};

UCLASS()
class UTestErrorB : public UKRErrorMessage
{
	GENERATED_BODY()
};

UCLASS()
class UTestErrorQuit : public UKRErrorMessage
{
	GENERATED_BODY()

public:
	/* Unlike its two siblings, which keep the inherited response, this error asks for the game to
	   quit. */
	UTestErrorQuit() { mErrorResponse = EErrorResponse::ER_Quit; }
};

/** A game instance that tells how it was started. */
UCLASS()
class UTestGameInstance : public UKRGameInstance
{
	GENERATED_BODY()

public:
	/* The inherited OnStart is not called, so a start is counted and has no other effect here. */
	virtual void OnStart() override { ++NumStarts; }
	const TArray<FKRModPackage>& GetModPackages() const { return ModPackages; }

	int32 NumStarts = 0;
};

/** A dedicated server that a test puts into the game, and that answers what the test wants. */
UCLASS()
class UTestServerPlugin : public UGameInstanceSubsystem, public IKRDedicatedServerInterface
{
	GENERATED_BODY()

public:
	/* Static, because ShouldCreateSubsystem is asked on the class default object before an
	   instance exists. A test has to set it before the game instance creates its subsystems. */
	static bool bIsThere;
	static bool bOpensSession;

	virtual bool ShouldCreateSubsystem(UObject* Outer) const override { return bIsThere; }
	virtual bool HandleStartGameInstance() override { return bOpensSession; }
	virtual UKRDedicatedServerGameModeComponentInterface* GetGameModeComponent(AKRGameMode* GameMode) override;
	virtual USessionMigrationSequence* CreateOnlineSession(const FCommonSessionCreationSettings& Settings) override { return nullptr; }
	virtual FEncryptionKeyResponse ProcessEncryptionToken(const FString& EncryptionToken) override;
	virtual EEncryptionFailureAction GetEncryptionFailureAction() override { return EEncryptionFailureAction::RejectConnection; }
};

/** Takes part in events that content would listen to. */
UCLASS()
class UTestListener : public UObject
{
	GENERATED_BODY()

public:
	UFUNCTION()
	void OnEvent() { ++NumEvents; }

	UFUNCTION()
	void OnDeviceType(EInputDeviceType newDeviceType) { DeviceTypes.Add(newDeviceType); }

	/* Both outcomes go into one list, so their order can be checked too: accepting 3456 adds
	   "accepted 3456". */
	UFUNCTION()
	void OnKeyboardClosed(bool bCanceled, const FText& NewText) { KeyboardTexts.Add((bCanceled ? TEXT("canceled ") : TEXT("accepted ")) + NewText.ToString()); }

	int32 NumEvents = 0;
	TArray<EInputDeviceType> DeviceTypes;
	TArray<FString> KeyboardTexts;
};

/** No flat picture, and as large as a test wants it. */
UCLASS()
class UTestTexture : public UTexture
{
	GENERATED_BODY()

public:
	virtual float GetSurfaceWidth() const override { return 64.f; }
	virtual float GetSurfaceHeight() const override { return 32.f; }
	virtual int64 CalcTextureMemorySize() const override { return Size; }

	/* In bytes and 64 bits wide, so that a texture can be larger than 4 GB. */
	int64 Size = 0;
};
