#pragma once

#include "CommonSessionSubsystem.h"
#include "Engine/GameInstance.h"
#include "GameFramework/PlayerController.h"
#include "KRGameMode.h"
#include "OnlineIntegrationSubsystem.h"
#include "UObject/Package.h"
#include "UObject/StrongObjectPtr.h"
#include "WorldFixture.h"

/** Opens servers and hosts on the sample map, and looks at their online sessions. */
class FOnlineFixture : public FWorldFixture
{
public:
	FTestWorld& OpenServer(const TCHAR* Name) { return OpenWorld(FString(TEXT("/Game/Maps/Start?sessionName=")) + Name); }

	/** Opens a game with a local player. */
	FTestWorld& OpenHost()
	{
		FTestWorld& Host = OpenWorld(TEXT("/Game/Maps/Start?sessionName=Home"), { .NetMode = NM_Standalone });
		if (FString Error; !Host.GetPlayer())
		{
			Host.GetGameInstance()->CreateLocalPlayer(0, Error, true);
		}
		return Host;
	}

	template<class T> static T& SubsystemOf(const FTestWorld& World) { return *World.GetGameInstance()->GetSubsystem<T>(); }
	static UOnlineIntegrationState& OnlineOf(const FTestWorld& World) { return *SubsystemOf<UOnlineIntegrationSubsystem>(World).GetOnlineIntegrationState(); }
	static USessionInformation* SessionOf(const FTestWorld& World) { return SubsystemOf<UCommonSessionSubsystem>(World).GetGameSession(); }
	static AKRGameMode& ModeOf(const FTestWorld& World) { return *World->GetAuthGameMode<AKRGameMode>(); }

	/** Returns a published attribute by the last part of its key; an empty value if the session lacks it. */
	static UE::Online::FSchemaVariant Published(const FTestWorld& World, const TCHAR* Name)
	{
		FCustomOnlineSessionSetting Setting;
		SessionOf(World)->GetCustomSetting(KeyOf(Name), Setting);
		return Setting.Value;
	}
	static FName KeyOf(const TCHAR* Name) { return FName(*(FString(TEXT("Session.CustomAttribute.")) + Name)); }

	/** Creates an object that lives as long as the fixture. */
	template<class T> T* Keep(UObject* Outer = GetTransientPackage())
	{
		T* const Object = NewObject<T>(Outer);
		Kept.Emplace(Object);
		return Object;
	}

private:
	TArray<TStrongObjectPtr<UObject>> Kept;
};
