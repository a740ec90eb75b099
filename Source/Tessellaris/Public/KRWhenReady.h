#pragma once

#include "Engine/World.h"
#include "KRGameState.h"
#include "KRRemoteCallObject.h"
#include "Subsystems/WorldSubsystem.h"
#include "UObject/ObjectKey.h"
#include "KRWhenReady.generated.h"

/**
 * Calls a listener as soon as the subsystems that it needs have arrived.
 *
 * A server has its subsystems before the actors begin play, but a client receives them one by one and in any order. A listener passes a function, and the
 * parameters of the function name what it needs:
 *
 *     UKRWhenReady::Call( this, [ this ]( AKRSchematicManager& schematics, AKRMapManager& map ) { ... } );
 *
 * A parameter can be the game state, any subsystem with a static Get, a remote call object or the player controller (both are those of the world's first
 * player, who is the local one on a client), or FAllSubsystems.
 *
 * The function is called once: now, or in the first tick in which everything that it needs is there. Those that become ready in the same tick are called in
 * the order in which they began to wait. A function is never called after its listener was destroyed, or after the actor that the listener is or belongs
 * to has ended play.
 *
 * In a world that never gets what a listener needs, such as one without a game state of this game, the listener waits until the world ends. Waiting costs
 * one check per frame for all listeners with the same needs.
 */
UCLASS()
class TESSELLARIS_API UKRWhenReady : public UWorldSubsystem
{
	GENERATED_BODY()

public:
	/** As a parameter, makes the function wait until AKRGameState::AreClientSubsystemsValid returns true. */
	struct FAllSubsystems
	{};

	/**
	 * Calls the function as described above. The function may capture only its listener. While it waits, another call of the same code for the same
	 * listener changes nothing.
	 */
	template<class FunctionType> static void Call( UObject* listener, const FunctionType& function )
	{
		static_assert( sizeof( FunctionType ) <= sizeof( void* ), "A waiting function may capture only its listener." );
		CallWithNeeds( listener, function, &FunctionType::operator() );
	}

	/** Drops all functions of the listener that are still waiting. */
	static void Forget( const UObject* listener );

	void Deinitialize() override;

private:
	using FIsReady = bool ( * )( UWorld* world );

	/** The listener, and the identity of the function's code. */
	using FCallKey = TPair<FObjectKey, const void*>;

	struct FWaitingCall
	{
		/** The place in the order of all calls of this world. */
		uint64 Number = 0;
		TFunction<void()> Function;
	};

	/** The calls that wait for the same things. */
	struct FQueue
	{
		FIsReady IsReady = nullptr;
		TMap<FCallKey, FWaitingCall> Calls;
	};

	/** Its address identifies a type of function. */
	template<class FunctionType> static constexpr char IdentityOf = 0;

	template<class FunctionType, class... NeedTypes>
	static void CallWithNeeds( UObject* listener, const FunctionType& function, void ( FunctionType::* )( NeedTypes... ) const )
	{
		UWorld* const World = listener->GetWorld();
		if( !World )
		{
			return;
		}
		const FIsReady IsReady = &AreReady<std::remove_cvref_t<NeedTypes>...>;
		const FCallKey Key( listener, &IdentityOf<FunctionType> );
		if( IsReady( World ) )
		{
			StopWaiting( *World, IsReady, Key );
			function( *Find<std::remove_cvref_t<NeedTypes>>( World )... );
		}
		else
		{
			Wait( *World, IsReady, Key, [ listener, function ] { Call( listener, function ); } );
		}
	}

	/** Looks for the needs in the order of the parameters, and stops at the first that is missing. */
	template<class... NeedTypes> static bool AreReady( UWorld* world ) { return ( ( Find<NeedTypes>( world ) != nullptr ) && ... ); }

	/** Returns null while the object is missing or, if its class has a function IsInitialized, while that returns false. */
	template<class NeedType> static auto* Find( UWorld* world )
	{
		if constexpr( std::is_same_v<NeedType, FAllSubsystems> )
		{
			static constexpr FAllSubsystems All;
			const AKRGameState* const GameState = AKRGameState::Get( world );
			return GameState && GameState->AreClientSubsystemsValid() ? &All : nullptr;
		}
		else if constexpr( std::is_base_of_v<UKRRemoteCallObject, NeedType> )
		{
			return UKRRemoteCallObject::GetOfFirstPlayer<NeedType>( world );
		}
		else if constexpr( std::is_base_of_v<APlayerController, NeedType> )
		{
			return Cast<NeedType>( world->GetFirstPlayerController() );
		}
		else if constexpr( requires( const NeedType& need ) { need.IsInitialized(); } )
		{
			NeedType* const Need = NeedType::Get( world );
			return Need && Need->IsInitialized() ? Need : nullptr;
		}
		else
		{
			return NeedType::Get( world );
		}
	}

	static void Wait( UWorld& world, FIsReady isReady, const FCallKey& key, TFunction<void()>&& function );
	static void StopWaiting( const UWorld& world, FIsReady isReady, const FCallKey& key );
	FQueue* FindQueue( FIsReady isReady );
	/** Calls all functions whose needs have arrived, and repeats itself in the next tick while others wait. */
	void CallReady();

	TArray<FQueue> mQueues;
	uint64 mNumCalls = 0;
	bool mIsTimerSet = false;
};
