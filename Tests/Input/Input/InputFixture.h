#pragma once

#include "Engine/GameInstance.h"
#include "Input/KREnhancedInputComponent.h"
#include "Input/KRInputLibrary.h"
#include "Input/KRInputMappingContext.h"
#include "Input/KRPlayerInput.h"
#include "InputKinds.h"
#include "KRGameMode.h"
#include "KRGameplayTags.h"
#include "Keys.h"
#include "Misc/PackageName.h"
#include "Misc/Paths.h"
#include "SetValue.h"
#include "Settings/KRGameUserSettings.h"
#include "UObject/StrongObjectPtr.h"

/** A dedicated server with the sample game, and the client that joined last. */
class FInputFixture : public FWorldFixture
{
public:
	FInputFixture() { FPackageName::RegisterMountPoint(TEXT("/InputTests/"), GetContentFolder()); }
	virtual ~FInputFixture() override
	{
		UserSettings().RemoveAllPlayerMappedKeys();
		UserSettings().SaveSettings();
	}

	/** Opens the server at the first call. */
	FTestWorld& GetServer()
	{
		Server = Server ? Server : &OpenWorld(TEXT("/Game/Maps/Start?sessionName=Keys"));
		return *Server;
	}

	/** Lets a client in, and waits until the player has a body. */
	FTestWorld& Join(const TCHAR* Options = TEXT("?Name=Ada"))
	{
		FTestWorld& Client = OpenClient(GetServer(), Options);
		Player = CastChecked<AKRPlayerController>(Client.GetPlayer());
		EXPECT_TRUE(AdvanceUntil([this] { return Player->GetPawn() != nullptr; }));
		Advance(0.2);
		return Client;
	}

	/** Opens a game without a server, with one local player. */
	FTestWorld& PlayAlone()
	{
		FTestWorld& World = OpenWorld(TEXT("/Game/Maps/Start?sessionName=Alone"), { NM_Standalone });
		FString Error;
		Player = CastChecked<AKRPlayerController>(World.GetGameInstance()->CreateLocalPlayer(0, Error, true)->PlayerController);
		// The respawn screen takes all input.
		EXPECT_TRUE(AdvanceUntil([this] { return !Player->IsRespawning(); }, 5.0));
		return World;
	}

	FTestKeys Keys() { return FTestKeys(*this, Player); }
	UKREnhancedInputComponent& Component() const { return *CastChecked<UKREnhancedInputComponent>(Player->InputComponent); }

	/** Makes the listener record when the action triggers (+), completes (-) and is canceled (x). */
	void Listen(const UInputAction* Action, UEnhancedInputComponent* On = nullptr)
	{
		for (const ETriggerEvent Event : { ETriggerEvent::Triggered, ETriggerEvent::Completed, ETriggerEvent::Canceled })
		{
			(On ? On : &Component())->BindAction(Action, Event, Listener.Get(), &UInputListener::OnEvent);
		}
	}

	static UKRGameUserSettings& UserSettings() { return *UKRGameUserSettings::GetKRGameUserSettings(); }
	static FString GetContentFolder() { return FPaths::ProjectDir() + TEXT("Tests/Input/Input/Content/"); }
	static UInputAction* Action(const FString& Name) { return LoadObject<UInputAction>(nullptr, *(TEXT("/Game/Input/Actions.IA_") + Name)); }
	static UKRInputMappingContext* ControllerContext(const FString& Name) { return LoadContext(TEXT("ControllerContexts"), Name); }
	static UKRInputMappingContext* CharacterContext(const FString& Name) { return LoadContext(TEXT("CharacterContexts"), Name); }

	FTestWorld* Server = nullptr;
	AKRPlayerController* Player = nullptr;
	TStrongObjectPtr<UInputListener> Listener{ NewObject<UInputListener>() };

private:
	static UKRInputMappingContext* LoadContext(const TCHAR* File, const FString& Name)
	{
		return LoadObject<UKRInputMappingContext>(nullptr, *FString::Printf(TEXT("/Game/Input/%s.Context_%s"), File, *Name));
	}
};
