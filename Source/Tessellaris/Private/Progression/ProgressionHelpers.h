#pragma once

#include "CoreMinimal.h"
#include "DJSONObject.h"
#include "Engine/AssetManager.h"
#include "Engine/GameInstance.h"
#include "Engine/World.h"
#include "GameFramework/PlayerController.h"
#include "GameplayEventsSubsystem.h"
#include "Inventory/ItemAmount.h"
#include "KRGameInstance.h"
#include "KRGameState.h"
#include "KRLogCategories.h"
#include "Misc/PackageName.h"
#include "Settings/KRAdvancedGameSettings.h"
#include "ZUZedivodav.h"

/** Small functions that the progression subsystems share. */
namespace KRProgression
{
	/** Returns whether a boolean game rule is on in the world. A rule that is not defined is off. */
	inline bool IsRuleOn( const UWorld* world, const FString& rule )
	{
		const UKRAdvancedGameSettings* const Rules = world ? world->GetSubsystem<UKRAdvancedGameSettings>() : nullptr;
		return Rules && Rules->GetBoolOptionValue( rule );
	}

	inline bool AreUnlocksFree( const UWorld* world ) { return IsRuleOn( world, TEXT( "KR.GameRules.NoUnlockCost" ) ); }

	/** Returns the first entry for the item class, or null. Invalid classes are all equal. */
	template<class AmountsType> auto* FindAmount( AmountsType& amounts, TSubclassOf<UKRItemDescriptor> itemClass )
	{
		return amounts.FindByPredicate( [ itemClass ]( const FItemAmount& entry ) { return entry.ItemClass.Get() == itemClass.Get(); } );
	}

	/** Returns the first entry for the item class, appending one with the amount 0 if there is none. */
	inline FItemAmount& FindOrAddAmount( TArray<FItemAmount>& amounts, TSubclassOf<UKRItemDescriptor> itemClass )
	{
		FItemAmount* const Found = FindAmount( amounts, itemClass );
		return Found ? *Found : amounts.Emplace_GetRef( itemClass, 0 );
	}

	inline int32 GetAmount( const TArray<FItemAmount>& amounts, TSubclassOf<UKRItemDescriptor> itemClass )
	{
		const FItemAmount* const Found = FindAmount( amounts, itemClass );
		return Found ? Found->Amount : 0;
	}

	/** Loads the class of every primary asset whose type is named after T. One that does not load is skipped, with a warning that names the kind. */
	template<class T> TArray<TSubclassOf<T>> LoadPrimaryAssetClasses( const TCHAR* kindName )
	{
		TArray<FAssetData> Assets;
		UAssetManager::Get().GetPrimaryAssetDataList( T::StaticClass()->GetFName(), Assets );

		TArray<TSubclassOf<T>> Classes;
		for( const FAssetData& Asset : Assets )
		{
			FString ClassPath;
			UClass* const Class = Asset.GetTagValue( FBlueprintTags::GeneratedClassPath, ClassPath )
				? LoadClass<T>( nullptr, *FPackageName::ExportTextPathToObjectPath( ClassPath ) )
				: nullptr;
			if( IsValid( Class ) )
			{
				Classes.Add( Class );
			}
			else
			{
				UE_LOG( LogGame, Warning, TEXT( "Failed to load %s with path %s" ), kindName, *Asset.GetFullName() );
			}
		}
		return Classes;
	}

	/** Removes the entries that name no class of the right kind, as after loading a save whose content is gone. Returns how many. */
	template<class T> int32 RemoveMissingClasses( TArray<TSubclassOf<T>>& classes )
	{
		return classes.RemoveAll( []( const TSubclassOf<T>& entry ) { return !entry; } );
	}

	inline void RemoveMissingClasses( TArray<FItemAmount>& amounts )
	{
		amounts.RemoveAll( []( const FItemAmount& entry ) { return !entry.ItemClass; } );
	}

	/** Warns that a load has dropped entries from a saved list, unless their number is 0. */
	inline void WarnOfMissingClasses( int32 numRemoved, const TCHAR* listName )
	{
		UE_CLOG( numRemoved > 0, LogSave, Warning, TEXT( "Warning, found %i nullpointers in %s during load" ), numRemoved, listName );
	}

	/** Logs the path name of each class on a line of its own. */
	template<class T> void LogPathNames( const TArray<TSubclassOf<T>>& classes )
	{
		for( const UClass* const Class : classes )
		{
			UE_LOG( LogGame, Log, TEXT( "%s" ), *GetPathNameSafe( Class ) );
		}
	}

	/** Sends a gameplay event. One that carries no value has the value 0. */
	inline void DispatchGameplayEvent( const UWorld* world, const FGameplayTag& tag, const TArray<APlayerController*>& players, int32 value = 1 )
	{
		const UGameInstance* const GameInstance = world->GetGameInstance();
		if( UGameplayEventsSubsystem* const Events = GameInstance ? GameInstance->GetSubsystem<UGameplayEventsSubsystem>() : nullptr )
		{
			Events->DispatchGameplayEvent( FGameplayEvent( tag, players, value ) );
		}
	}

	inline void DispatchGameplayEventForAllPlayers( const UWorld* world, const FGameplayTag& tag, int32 value = 1 )
	{
		TArray<APlayerController*> Players;
		for( auto Controller = world->GetPlayerControllerIterator(); Controller; ++Controller )
		{
			Players.Add( Controller->Get() );
		}
		DispatchGameplayEvent( world, tag, Players, value );
	}

	/** Submits a telemetry event with the fields that addFields adds. Does nothing without telemetry. */
	inline void SubmitTelemetryEvent( UWorld* world, const TCHAR* eventName, TFunctionRef<void( UDJSONObject& )> addFields )
	{
		UZUZedivodav* const Telemetry = UKRGameInstance::GetTelemetryInstanceFromWorld( world );
		if( UDJSONObject* const Event = Telemetry ? UDJSONObject::CreateJSONObject( world ) : nullptr )
		{
			addFields( *Event );
			Telemetry->SubmitJSONObject( eventName, Event );
			Event->MarkAsGarbage();
		}
	}

	/** Returns the server's world time in seconds; 0 without a game state. */
	inline double GetServerTime( const UWorld* world )
	{
		const AGameStateBase* const GameState = world->GetGameState();
		return GameState ? GameState->GetServerWorldTimeSeconds() : 0.0;
	}

	/** Returns the seconds that the world has been played; -1 without a game state. */
	inline int32 GetPlayDuration( const UWorld* world )
	{
		const AKRGameState* const GameState = AKRGameState::Get( world );
		return GameState ? GameState->GetTotalPlayDuration() : -1;
	}

	/** Returns the name of an enumerator, without the name of its enumeration. */
	template<class EnumType> FString GetValueName( EnumType value ) { return StaticEnum<EnumType>()->GetNameStringByValue( static_cast<int64>( value ) ); }
}
