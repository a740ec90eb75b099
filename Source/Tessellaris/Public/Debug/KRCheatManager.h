#pragma once

#include "Debug/KRCheatBoardFunctionCategoryProvider.h"
#include "Debug/KRCheatBoardParameterFilter.h"
#include "Debug/KRCheatBoardSelectionData.h"
#include "Engine/TimerHandle.h"
#include "GameFramework/CheatManager.h"
#include "Player/KRPlayerRules.h"
#include "Templates/SubclassOf.h"
#include "UObject/CheatBoardFlag.h"
#include "UObject/SoftObjectPtr.h"
#include "KRCheatManager.generated.h"

class AKRCharacterPlayer;
class AKRCreature;
class AKRHUD;
class AKRItemPickup;
class AKRPlayerController;
class AKRPlayerState;
class AKRVehicle;
class AKRWeatherReaction;
class AKRWheeledVehicle;
class APawn;
class IKRFluidIntegrantInterface;
class UKRCineCameraComponent;
class UKREmote;
class UKRGamePhase;
class UKRGameplayTest;
class UKRItemDescriptor;
class UKRPlayerHelmetCustomizationDesc;
class UKRRecipe;
class UKRResourceDescriptor;
class UKRSchematic;
class UKRTapeData;
class UPrimitiveComponent;
struct FPlayerCustomizationData;

// These flags belong to the process, whichever worlds it runs. They are neither saved nor replicated.

/** While set, the interface shows no messages. Functions that grant many schematics at once set it while they run. */
extern TESSELLARIS_API bool GCheatNoMessages;
/** Is stored, but nothing reads it. */
extern TESSELLARIS_API bool GCheatTurboBuildMode;
/** While set, every work bench multiplies its progress by the game state's mTurboModeMultiplier. */
extern TESSELLARIS_API bool GCheatTurboProductionMode;
/** While set, every player may fly. */
extern TESSELLARIS_API bool GCheatPlayerAllFly;
/** Is stored, but nothing reads it. */
extern TESSELLARIS_API bool GCheatFactoryDetailReplication;

/**
 * The cheats of one player. The server creates a cheat manager for a player controller and replicates it to the player, who types the cheats as
 * console commands. A player without one has no cheats; the cheats themselves check no rights.
 *
 * A cheat with a server call named after it acts on the server, wherever it is typed. Any other cheat acts on the machine where it is typed.
 * A cheat NAME that takes a bool forms a switch with the function NAME_Get, which returns its state. CheatBoard in the markup lists a cheat on the
 * cheat board.
 *
 * A cheat does nothing if a subsystem or a character that it needs is missing, or if a number is not finite. "The character" is the player's pawn,
 * if that is a player character.
 */
UCLASS( Blueprintable, config = EditorPerProjectUserSettings )
class TESSELLARIS_API UKRCheatManager : public UCheatManager, public IKRCheatBoardFunctionCategoryProvider
{
	GENERATED_BODY()

public:
	bool IsSupportedForNetworking() const override { return true; }
	/** Absorbs server calls once the controller has lost this cheat manager. */
	int32 GetFunctionCallspace( UFunction* function, FFrame* stack ) override;
	bool CallRemoteFunction( UFunction* function, void* parameters, FOutParmRec* outParms, FFrame* stack ) override;
	TMap<FString, FString> GetFunctionCategories() const override { return mFunctionCategories; }
	const TArray<TObjectPtr<UCheatManagerExtension>>& GetExtensions() const { return CheatManagerExtensions; }

	/** Opens or closes the cheat board. */
	UFUNCTION( Exec )
	void Cheats();

	// --- Filters for the lists of the cheat board ---

	UFUNCTION( CheatBoard )
	FKRCheatBoardGlobalParameterFilter GlobalParameterFilter_ItemDescriptor() const;
	UFUNCTION( CheatBoard )
	FKRCheatBoardGlobalParameterFilter GlobalParameterFilter_GameplayTest() const;
	UFUNCTION( CheatBoard )
	FKRCheatBoardGlobalParameterFilter GlobalParameterFilter_GamePhase() const;

	// --- What the character aims at, or null ---

	AActor* GetOuterPlayersAimedAtActor( FVector& out_hitLocation ) const;
	/** Returns the component that the character could use now. */
	UPrimitiveComponent* GetOuterPlayersUseComponent() const;
	AActor* GetOuterPlayersUseActor() const;
	/** Returns the fluid integrant of the pipe connection that is nearest to the point aimed at. */
	IKRFluidIntegrantInterface* GetOuterPlayerAimedAtFluidInterface() const;

	// --- Items. KRCheatManager_Player.cpp ---

	/** Adds full stacks to the character's inventory, which grows where there is no room. */
	UFUNCTION( Exec, CheatBoard )
	void GiveItemStacks( TSubclassOf<UKRItemDescriptor> resource, int32 numberOfStacks ) { Server_GiveItemStacks( GetCharacter(), resource, numberOfStacks ); }
	UFUNCTION( Server, Reliable )
	void Server_GiveItemStacks( AKRCharacterPlayer* character, TSubclassOf<UKRItemDescriptor> resource, int32 numberOfStacks );
	/** Adds all items or none, as one stack. The inventory does not grow. */
	UFUNCTION( Exec, CheatBoard )
	void GiveItemsSingle( TSubclassOf<UKRItemDescriptor> resource, int32 numberOfItems ) { Server_GiveItemsSingle( GetCharacter(), resource, numberOfItems ); }
	UFUNCTION( Server, Reliable )
	void Server_GiveItemsSingle( AKRCharacterPlayer* character, TSubclassOf<UKRItemDescriptor> resource, int32 numberOfItems );
	/** Adds a full stack to what the character uploads to the central storage, if there is room for all of it. */
	UFUNCTION( Exec, CheatBoard )
	void GiveUploadItemStack( TSubclassOf<UKRItemDescriptor> resource ) { Server_GiveUploadItemStack( GetCharacter(), resource ); }
	UFUNCTION( Server, Reliable )
	void Server_GiveUploadItemStack( AKRCharacterPlayer* character, TSubclassOf<UKRItemDescriptor> resource );
	UFUNCTION( Exec, CheatBoard )
	void ClearInventory() { Server_ClearInventory(); }
	UFUNCTION( Server, Reliable )
	void Server_ClearInventory();
	/** Moves the contents of all crates of the world into the character's inventory, which grows. What the inventory refuses stays in its crate. */
	UFUNCTION( Exec, CheatBoard )
	void CollectAllCrates() { Server_CollectAllCrates(); }
	UFUNCTION( Server, Reliable )
	void Server_CollectAllCrates();

	// --- Flying and health. KRCheatManager_Player.cpp ---

	UFUNCTION( Exec, CheatBoard )
	void PlayerFly( bool flyModeEnabled );
	UFUNCTION( Exec, CheatBoard )
	bool PlayerFly_Get();
	/** Lets all players of the server fly, or none. While it is on, a player may also start to fly by himself. */
	UFUNCTION( Exec, CheatBoard )
	void PlayerAllFly( bool flyModeEnabled ) { Server_PlayerAllFly( flyModeEnabled ); }
	UFUNCTION( Server, Reliable )
	void Server_PlayerAllFly( bool flyModeEnabled );
	UFUNCTION( Exec, CheatBoard )
	bool PlayerAllFly_Get() { return GCheatPlayerAllFly; }
	/** Has no effect yet: characters have no ghost mode. */
	UFUNCTION( Exec, CheatBoard )
	void PlayerNoClipModeOnFly( bool ghostMode );
	UFUNCTION( Exec, CheatBoard )
	bool PlayerNoClipModeOnFly_Get();
	/** Protects the pawn of the player, whichever it is, from all damage. */
	UFUNCTION( Exec, CheatBoard )
	void GodMode( bool enabled );
	UFUNCTION( Server, Reliable )
	void Server_GodMode( bool enabled );
	UFUNCTION( Exec, CheatBoard )
	bool GodMode_Get() const;
	/** Sets the maximum of the character's health, and heals it. */
	UFUNCTION( Exec, CheatBoard )
	void SetMaxHealth( float newMaxHealth ) { Server_SetMaxHealth( newMaxHealth ); }
	UFUNCTION( Server, Reliable )
	void Server_SetMaxHealth( float newMaxHealth );
	UFUNCTION( Exec, CheatBoard )
	void Heal() { Server_Heal(); }
	UFUNCTION( Server, Reliable )
	void Server_Heal();
	UFUNCTION( Exec, CheatBoard )
	void DamageSelf( float damage ) { Server_DamageSelf( damage ); }
	UFUNCTION( Server, Reliable )
	void Server_DamageSelf( float damage );
	UFUNCTION( Exec, CheatBoard )
	void Die() { Server_Die(); }
	UFUNCTION( Server, Reliable )
	void Server_Die();
	/** Does nothing for a character that is alive. */
	UFUNCTION( Exec, CheatBoard )
	void ReviveSelf() { Server_ReviveSelf(); }
	UFUNCTION( Server, Reliable )
	void Server_ReviveSelf();
	UFUNCTION( Exec, CheatBoard )
	void RagdollSelf() { Server_RagdollSelf(); }
	UFUNCTION( Server, Reliable )
	void Server_RagdollSelf();

	// --- Bodies and players. KRCheatManager_Player.cpp ---

	/** Destroys the player's character on this machine. */
	UFUNCTION( Exec )
	void DestroyPawn();
	UFUNCTION( Exec, CheatBoard )
	void StopPossessingCharacter() { Server_StopPossessingCharacter(); }
	UFUNCTION( Server, Reliable )
	void Server_StopPossessingCharacter();
	/** Takes over one of the player characters of the world, by its place among them. */
	UFUNCTION( Exec, CheatBoard )
	void PossessCharacterAtIndex( int32 characterIndex ) { Server_PossessCharacterAtIndex( characterIndex ); }
	UFUNCTION( Server, Reliable )
	void Server_PossessCharacterAtIndex( int32 characterIndex );
	/** Stacks the bodies of absent players above the character. Bodies that sit in a pawn which a player controls stay where they are. */
	UFUNCTION( Exec, CheatBoard )
	void BringAllUnpossessedPawnsHere() { Server_BringAllUnpossessedPawnsHere(); }
	UFUNCTION( Server, Reliable )
	void Server_BringAllUnpossessedPawnsHere();
	UFUNCTION( Exec, CheatBoard )
	void UpdatePlayerNametags();
	/** The colors are hexadecimal digits: RGB, RRGGBB or RRGGBBAA. */
	UFUNCTION( Exec, CheatBoard )
	void SetPlayerPrimaryCustomizationColor( FString NewColorHex );
	UFUNCTION( Exec, CheatBoard )
	void SetPlayerSecondaryCustomizationColor( FString NewColorHex );
	UFUNCTION( Exec, CheatBoard )
	void SetPlayerDetailCustomizationColor( FString NewColorHex );
	UFUNCTION( Exec, CheatBoard )
	void SetPlayerCustomizationHelmetDesc( TSubclassOf<UKRPlayerHelmetCustomizationDesc> NewHelmetDesc );
	/** Shows the look of the player on the screen. */
	UFUNCTION( Exec, CheatBoard )
	void DumpPlayerCustomizationData();
	UFUNCTION( Exec, CheatBoard )
	void SetCreatureHostility( EPlayerHostilityMode hostility );
	/** These two only tell the player that they are not available. Nobody becomes an administrator by a cheat. */
	UFUNCTION( Exec, CheatBoard )
	void PromoteToServerAdmin() { Server_PromoteToServerAdmin( true ); }
	UFUNCTION( Server, Reliable )
	void Server_PromoteToServerAdmin( bool promote );
	UFUNCTION( Exec, CheatBoard )
	void DemoteToServerPlayer() { Server_PromoteToServerAdmin( false ); }
	/** Skips a part of the landing. */
	UFUNCTION( Exec, CheatBoard )
	void FastForwardIntroSequence( float SecondsToFastForward );
	UFUNCTION( Exec, CheatBoard )
	void DumpHotbarShortcuts();

	// --- Progression. KRCheatManager_Progression.cpp ---

	UFUNCTION( Exec, CheatBoard )
	void NoUnlockCost( bool enabled );
	UFUNCTION( Exec, CheatBoard )
	bool NoUnlockCost_Get();
	UFUNCTION( Exec, CheatBoard )
	void NoMessages( bool enabled ) { GCheatNoMessages = enabled; }
	UFUNCTION( Exec, CheatBoard )
	bool NoMessages_Get() { return GCheatNoMessages; }
	/** Gives nothing yet: AKRSchematicManager::Cheat_GiveAllSchematics is empty. */
	UFUNCTION( Exec, CheatBoard )
	void GiveAllSchematics() { Server_GiveAllSchematics(); }
	UFUNCTION( Server, Reliable )
	void Server_GiveAllSchematics();
	/** Reaches the last game phase. It gives no more schematics than GiveAllSchematics. */
	UFUNCTION( Exec, CheatBoard )
	void GiveAllSchematicsAndPhases() { Server_GiveAllSchematicsAndPhases(); }
	UFUNCTION( Server, Reliable )
	void Server_GiveAllSchematicsAndPhases();
	/** Gives the milestones and tutorial schematics that could be bought now. */
	UFUNCTION( Exec, CheatBoard )
	void GiveAvailableSchematics() { Server_GiveAvailableSchematics(); }
	UFUNCTION( Server, Reliable )
	void Server_GiveAvailableSchematics();
	UFUNCTION( Exec, CheatBoard )
	void GiveActiveMilestoneSchematic() { Server_GiveActiveMilestoneSchematic(); }
	UFUNCTION( Server, Reliable )
	void Server_GiveActiveMilestoneSchematic();
	UFUNCTION( Exec, CheatBoard )
	void GiveCheatSchematics() { Server_GiveCheatSchematics(); }
	UFUNCTION( Server, Reliable )
	void Server_GiveCheatSchematics();
	UFUNCTION( Exec, CheatBoard )
	void GivePrototypeSchematics() { Server_GivePrototypeSchematics(); }
	UFUNCTION( Server, Reliable )
	void Server_GivePrototypeSchematics();
	UFUNCTION( Exec, CheatBoard )
	void GiveStorySchematics() { Server_GiveStorySchematics(); }
	UFUNCTION( Server, Reliable )
	void Server_GiveStorySchematics();
	/** Gives the milestones of the tier, and sets the game phase that belongs to it. */
	UFUNCTION( Exec, CheatBoard )
	void GiveSchematicsOfTier( int32 tier ) { Server_GiveSchematicsOfTier( tier ); }
	UFUNCTION( Server, Reliable )
	void Server_GiveSchematicsOfTier( int32 tier );
	UFUNCTION( Exec, CheatBoard )
	void GiveAllResearchTrees() { Server_GiveAllResearchTrees(); }
	UFUNCTION( Server, Reliable )
	void Server_GiveAllResearchTrees();
	/** Completes the research that is being conducted. */
	UFUNCTION( Exec, CheatBoard )
	void CompleteResearch() { Server_CompleteResearch(); }
	UFUNCTION( Server, Reliable )
	void Server_CompleteResearch();
	UFUNCTION( Exec, CheatBoard )
	void UnlockSpecificSchematic( TSubclassOf<UKRSchematic> Schematic ) { Server_UnlockSpecificSchematic( Schematic ); }
	UFUNCTION( Server, Reliable )
	void Server_UnlockSpecificSchematic( TSubclassOf<UKRSchematic> Schematic );
	UFUNCTION( Exec, CheatBoard )
	void UnlockSpecificRecipe( TSubclassOf<UKRRecipe> recipe ) { Server_UnlockSpecificRecipe( recipe ); }
	UFUNCTION( Server, Reliable )
	void Server_UnlockSpecificRecipe( TSubclassOf<UKRRecipe> recipe );
	UFUNCTION( Exec, CheatBoard )
	void UnlockSpecificEmote( TSubclassOf<UKREmote> emote ) { Server_UnlockSpecificEmote( emote ); }
	UFUNCTION( Server, Reliable )
	void Server_UnlockSpecificEmote( TSubclassOf<UKREmote> emote );
	UFUNCTION( Exec, CheatBoard )
	void UnlockSpecificTape( TSubclassOf<UKRTapeData> tapeData ) { Server_UnlockSpecificTape( tapeData ); }
	UFUNCTION( Server, Reliable )
	void Server_UnlockSpecificTape( TSubclassOf<UKRTapeData> tapeData );
	UFUNCTION( Exec, CheatBoard )
	void UnlockScannableResource( TSubclassOf<UKRResourceDescriptor> resourceDescriptor ) { Server_UnlockScannableResource( resourceDescriptor ); }
	UFUNCTION( Server, Reliable )
	void Server_UnlockScannableResource( TSubclassOf<UKRResourceDescriptor> resourceDescriptor );
	UFUNCTION( Exec, CheatBoard )
	void UnlockInventorySlots( int32 numSlots ) { Server_UnlockInventorySlots( numSlots ); }
	UFUNCTION( Server, Reliable )
	void Server_UnlockInventorySlots( int32 numSlots );
	UFUNCTION( Exec, CheatBoard )
	void UnlockArmSlots( int32 numSlots ) { Server_UnlockArmSlots( numSlots ); }
	UFUNCTION( Server, Reliable )
	void Server_UnlockArmSlots( int32 numSlots );
	UFUNCTION( Exec, CheatBoard )
	void SetSAMIntensity( int32 newSAMIntensity ) { Server_SetSAMIntensity( newSAMIntensity ); }
	UFUNCTION( Server, Reliable )
	void Server_SetSAMIntensity( int32 newSAMIntensity );
	UFUNCTION( Exec, CheatBoard )
	void SetCentralStorageUploadSpeed( float seconds ) { Server_SetCentralStorageUploadSpeed( seconds ); }
	UFUNCTION( Server, Reliable )
	void Server_SetCentralStorageUploadSpeed( float seconds );
	UFUNCTION( Exec, CheatBoard )
	void GiveResourceSinkCoupons( int32 numCoupons ) { Server_GiveResourceSinkCoupons( numCoupons ); }
	UFUNCTION( Server, Reliable )
	void Server_GiveResourceSinkCoupons( int32 numCoupons );
	/** Cannot be undone. */
	UFUNCTION( Exec, CheatBoard )
	void EnableCreativeMode();
	UFUNCTION( Exec, CheatBoard )
	void SetGamePhase( UKRGamePhase* gamePhase ) { Server_SetGamePhase( gamePhase ); }
	UFUNCTION( Server, Reliable )
	void Server_SetGamePhase( UKRGamePhase* gamePhase );
	UFUNCTION( Exec, CheatBoard )
	void SetNextGamePhase() { Server_SetNextGamePhase(); }
	UFUNCTION( Server, Reliable )
	void Server_SetNextGamePhase();
	UFUNCTION( Exec, CheatBoard )
	void ResetGamePhases() { Server_ResetGamePhases(); }
	UFUNCTION( Server, Reliable )
	void Server_ResetGamePhases();
	/** Resets the milestones. */
	UFUNCTION( Exec, CheatBoard )
	void ResetSchematics() { Server_ResetSchematics(); }
	UFUNCTION( Server, Reliable )
	void Server_ResetSchematics();
	UFUNCTION( Exec, CheatBoard )
	void ResetRecipes() { Server_ResetRecipes(); }
	UFUNCTION( Server, Reliable )
	void Server_ResetRecipes();
	UFUNCTION( Exec, CheatBoard )
	void ResetHubTutorial() { Server_ResetHubTutorial(); }
	UFUNCTION( Server, Reliable )
	void Server_ResetHubTutorial();
	UFUNCTION( Exec, CheatBoard )
	void SkipOnboarding() { Server_SkipOnboarding(); }
	UFUNCTION( Server, Reliable )
	void Server_SkipOnboarding();
	UFUNCTION( Exec, CheatBoard )
	void GoToNextOnboardingStep() { Server_GoToNextOnboardingStep(); }
	UFUNCTION( Server, Reliable )
	void Server_GoToNextOnboardingStep();
	UFUNCTION( Exec, CheatBoard )
	void SetTradingPostLevel( int32 inLevel ) { Server_SetTradingPostLevel( inLevel ); }
	UFUNCTION( Server, Reliable )
	void Server_SetTradingPostLevel( int32 inLevel );
	UFUNCTION( Exec, CheatBoard )
	void DumpAllAvailableRecipes();
	UFUNCTION( Exec, CheatBoard )
	void DumpUnlockedRecipesAndSchematics();
	UFUNCTION( Exec, CheatBoard )
	void DumpSchematics();
	UFUNCTION( Exec, CheatBoard )
	void DumpGamePhases();

	// --- Foliage. KRCheatManager_World.cpp ---

	/** Removes foliage instances, each by a call of its own. With a limit above 0, each component loses at most two more than that. */
	UFUNCTION( Exec )
	void Foliage_RemoveOneByOne( int32 maxNumInstances ) { Server_Foliage_RemoveOneByOne( maxNumInstances ); }
	UFUNCTION( Server, Reliable )
	void Server_Foliage_RemoveOneByOne( int32 maxNumInstances );
	/** Does the same with one call for each component. */
	UFUNCTION( Exec )
	void Foliage_RemoveInBulk( int32 maxNumInstances ) { Server_Foliage_RemoveInBulk( maxNumInstances ); }
	UFUNCTION( Server, Reliable )
	void Server_Foliage_RemoveInBulk( int32 maxNumInstances );
	/** Removes the foliage around the point that the character looks at. */
	UFUNCTION( Exec )
	void Foliage_RemoveByTarget( float radius ) { Server_Foliage_RemoveByTarget( radius ); }
	UFUNCTION( Server, Reliable )
	void Server_Foliage_RemoveByTarget( float radius );

	// --- Creatures. KRCheatManager_Creatures.cpp ---

	/** Spawns creatures around the point that the character looks at. */
	UFUNCTION( Exec, CheatBoard )
	void Creature_SpawnNew( TSubclassOf<AKRCreature> creatureClass, int32 numToSpawn ) { Server_Creature_SpawnNew( creatureClass, numToSpawn ); }
	UFUNCTION( Server, Reliable )
	void Server_Creature_SpawnNew( TSubclassOf<AKRCreature> creatureClass, int32 numToSpawn );
	UFUNCTION( Exec, CheatBoard )
	void Creature_KillAllCreatures() { Server_Creature_KillAllCreatures(); }
	UFUNCTION( Server, Reliable )
	void Server_Creature_KillAllCreatures();
	UFUNCTION( Exec, CheatBoard )
	void Creature_KillAllCreaturesInRadius( float radius ) { Server_Creature_KillAllCreaturesInRadius( radius ); }
	UFUNCTION( Server, Reliable )
	void Server_Creature_KillAllCreaturesInRadius( float radius );
	UFUNCTION( Exec, CheatBoard )
	void Creature_CanAttackEachother( bool canAttack ) { Server_Creature_CanAttackEachother( canAttack ); }
	UFUNCTION( Server, Reliable )
	void Server_Creature_CanAttackEachother( bool canAttack );
	UFUNCTION( Exec, CheatBoard )
	void Creature_SetStressEnabled( bool enable );
	UFUNCTION( Exec, CheatBoard )
	void Creature_ForceSpawnCreatures() { Server_Creature_ForceSpawnCreatures(); }
	UFUNCTION( Server, Reliable )
	void Server_Creature_ForceSpawnCreatures();
	UFUNCTION( Exec, CheatBoard )
	void Creature_AddCreatureOverride( TSubclassOf<AKRCreature> creatureClassToReplace, TSubclassOf<AKRCreature> creatureClassOverride )
	{
		Server_Creature_AddCreatureOverride( creatureClassToReplace, creatureClassOverride );
	}
	UFUNCTION( Server, Reliable )
	void Server_Creature_AddCreatureOverride( TSubclassOf<AKRCreature> creatureClassToReplace, TSubclassOf<AKRCreature> creatureClassOverride );
	UFUNCTION( Exec, CheatBoard )
	void Creature_SetArachnidCreaturesDisabled( bool disabled ) { Server_Creature_SetArachnidCreaturesDisabled( disabled ); }
	UFUNCTION( Server, Reliable )
	void Server_Creature_SetArachnidCreaturesDisabled( bool disabled );

	// --- Time, sky and events. KRCheatManager_World.cpp ---

	UFUNCTION( Exec, CheatBoard )
	void SetTimeOfDay( int32 hour, int32 minute ) { Server_SetTimeOfDay( hour, minute ); }
	UFUNCTION( Server, Reliable )
	void Server_SetTimeOfDay( int32 hour, int32 minute );
	UFUNCTION( Exec, CheatBoard )
	int32 SetTimeOfDay_hour_Get();
	UFUNCTION( Exec, CheatBoard )
	int32 SetTimeOfDay_minute_Get();
	UFUNCTION( Exec, CheatBoard )
	void SetTimeSpeedMultiplier( float speed ) { Server_SetTimeSpeedMultiplier( speed ); }
	UFUNCTION( Server, Reliable )
	void Server_SetTimeSpeedMultiplier( float speed );
	/** Sets the hour at which the speed of time returns to normal. */
	UFUNCTION( Exec, CheatBoard )
	void SetTimeSpeedMultiplierResetTime( int32 resetHour ) { Server_SetTimeSpeedMultiplierResetTime( resetHour ); }
	UFUNCTION( Server, Reliable )
	void Server_SetTimeSpeedMultiplierResetTime( int32 resetHour );
	UFUNCTION( Exec, CheatBoard )
	void SetNumberOfDaysSinceLastDeath( int32 newNumberOfDaysSinceLastDeath ) { Server_SetNumberOfDaysSinceLastDeath( newNumberOfDaysSinceLastDeath ); }
	UFUNCTION( Server, Reliable )
	void Server_SetNumberOfDaysSinceLastDeath( int32 newNumberOfDaysSinceLastDeath );
	/** Sets the speed of the whole game. */
	UFUNCTION( Exec, CheatBoard )
	void SetSlomo( float slomo ) { Server_SetSlomo( slomo ); }
	UFUNCTION( Server, Reliable )
	void Server_SetSlomo( float slomo );
	/** Puts the planets at a fraction of their orbit. */
	UFUNCTION( Exec, CheatBoard )
	void SetPlanetPosition( float value ) { Server_SetPlanetPosition( value ); }
	UFUNCTION( Server, Reliable )
	void Server_SetPlanetPosition( float value );
	UFUNCTION( Exec, CheatBoard )
	void SetPlanetPositionDeg( int32 value ) { Server_SetPlanetPositionDeg( value ); }
	UFUNCTION( Server, Reliable )
	void Server_SetPlanetPositionDeg( int32 value );
	UFUNCTION( Exec, CheatBoard )
	void SetPlanetMovementEnabled( bool enabled ) { Server_SetPlanetMovementEnabled( enabled ); }
	UFUNCTION( Server, Reliable )
	void Server_SetPlanetMovementEnabled( bool enabled );
	UFUNCTION( Exec, CheatBoard )
	void SetPlanetSpeedMultiplier( float multiplier ) { Server_SetPlanetSpeedMultiplier( multiplier ); }
	UFUNCTION( Server, Reliable )
	void Server_SetPlanetSpeedMultiplier( float multiplier );
	/** Starts the first weather state that has this reaction; null stands for a state without one. */
	UFUNCTION( Exec, CheatBoard )
	void ForceSetWeatherType( TSubclassOf<AKRWeatherReaction> Reaction );
	UFUNCTION( Exec, CheatBoard )
	void LockWeather( bool bState );
	UFUNCTION( Exec, CheatBoard )
	void TriggerRandomWorldEvent() { Server_TriggerRandomWorldEvent(); }
	UFUNCTION( Server, Reliable )
	void Server_TriggerRandomWorldEvent();
	/** Drops a gift of the current season where the character looks. */
	UFUNCTION( Exec, CheatBoard )
	void SpawnFallingGiftBundle() { Server_SpawnFallingGiftBundle(); }
	UFUNCTION( Server, Reliable )
	void Server_SpawnFallingGiftBundle();

	// --- The map, starting points and tests. KRCheatManager_World.cpp ---

	/** Marks all pickups of a class, or stops marking them. */
	UFUNCTION( Exec, CheatBoard )
	void HighlightPickupable( TSubclassOf<AKRItemPickup> pickupClass );
	UFUNCTION( Exec, CheatBoard )
	void HighlightCrashSites();
	UFUNCTION( Exec, CheatBoard )
	void ClearHighlightedActors() { mHighlightedActorClasses.Empty(); }
	/** Marks the highlighted actors for this frame, and comes again in the next one while there are any. */
	UFUNCTION()
	void Internal_HighlightPickupables();
	UFUNCTION( Exec, CheatBoard )
	void Map_Reveal() { Server_Map_Reveal(); }
	UFUNCTION( Server, Reliable )
	void Server_Map_Reveal();
	UFUNCTION( NetMulticast, Reliable )
	void NetMulticast_Map_Reveal();
	UFUNCTION( Exec, CheatBoard )
	void Map_Hide() { Server_Map_Hide(); }
	UFUNCTION( Server, Reliable )
	void Server_Map_Hide();
	UFUNCTION( NetMulticast, Reliable )
	void NetMulticast_Map_Hide();
	/** Removes a marker by its place among the markers of the map. */
	UFUNCTION( Exec, CheatBoard )
	void Map_RemoveMarker( int32 index );
	/** Logs the tags of the player starts. */
	UFUNCTION( Exec )
	void ListDebugStartingPoint();
	/** Lets new players of this server start at the player start with the tag. */
	UFUNCTION( Exec )
	void SetDebugStartingPoint( FName startingPoint );
	UFUNCTION( Exec )
	void SetRandomDebugStartingPoint();
	UFUNCTION( Exec, CheatBoard )
	void RunGameplayTest( TSubclassOf<UKRGameplayTest> gameplayTest ) { Server_RunGameplayTest( gameplayTest ); }
	UFUNCTION( Server, Reliable )
	void Server_RunGameplayTest( TSubclassOf<UKRGameplayTest> gameplayTest );

	// --- The factory. KRCheatManager_Factory.cpp ---

	UFUNCTION( Exec, CheatBoard )
	void NoCost( bool enabled ) { Server_NoCost( enabled ); }
	UFUNCTION( Server, Reliable )
	void Server_NoCost( bool enabled );
	UFUNCTION( Exec, CheatBoard )
	bool NoCost_Get();
	UFUNCTION( Exec, CheatBoard )
	void NoPower( bool enabled ) { Server_NoPower( enabled ); }
	UFUNCTION( Server, Reliable )
	void Server_NoPower( bool enabled );
	UFUNCTION( Exec, CheatBoard )
	bool NoPower_Get();
	UFUNCTION( Exec, CheatBoard )
	void NoFuel( bool enabled ) { Server_NoFuel( enabled ); }
	UFUNCTION( Server, Reliable )
	void Server_NoFuel( bool enabled );
	UFUNCTION( Exec, CheatBoard )
	bool NoFuel_Get();
	UFUNCTION( Exec, CheatBoard )
	void TurboBuildMode( bool enabled ) { GCheatTurboBuildMode = enabled; }
	UFUNCTION( Exec, CheatBoard )
	bool TurboBuildMode_Get() { return GCheatTurboBuildMode; }
	UFUNCTION( Exec, CheatBoard )
	void TurboProductionMode( bool enabled ) { GCheatTurboProductionMode = enabled; }
	UFUNCTION( Exec, CheatBoard )
	bool TurboProductionMode_Get() { return GCheatTurboProductionMode; }
	UFUNCTION( Exec, CheatBoard )
	void EnableBuildableTick( bool enable ) { Server_EnableBuildableTick( enable ); }
	UFUNCTION( Server, Reliable )
	void Server_EnableBuildableTick( bool enable );
	UFUNCTION( Exec )
	bool EnableBuildableTick_Get();
	/** Hides everything but the factory, or shows again what it has hidden. */
	UFUNCTION( Exec, CheatBoard )
	void ShowFactoryOnly( bool environmentHidden ) { Server_ShowFactoryOnly( environmentHidden ); }
	UFUNCTION( Server, Reliable )
	void Server_ShowFactoryOnly( bool environmentHidden );
	UFUNCTION( Exec )
	bool ShowFactoryOnly_Get();
	/** Hides the factory, or shows again what it has hidden. */
	UFUNCTION( Exec, CheatBoard )
	void HideFactoryOnly( bool factoryHidden ) { Server_HideFactoryOnly( factoryHidden ); }
	UFUNCTION( Server, Reliable )
	void Server_HideFactoryOnly( bool factoryHidden );
	UFUNCTION( Exec )
	bool HideFactoryOnly_Get();
	UFUNCTION( Exec, CheatBoard )
	void HideAllBuildings( bool inVisibility ) { Server_HideAllBuildings( inVisibility ); }
	UFUNCTION( Server, Reliable )
	void Server_HideAllBuildings( bool inVisibility );
	/** Returns true if all buildings are hidden, also when there are none. */
	UFUNCTION( Exec )
	bool HideAllBuildings_Get() const;
	/** Gives a color slot two random colors. An index above the last slot counts as the last one. */
	UFUNCTION( Exec )
	void RandomizeBuildingsColorSlot( uint8 slotIndex );
	/** These two have no effect: buildings are not kept in buckets. */
	UFUNCTION( Exec, CheatBoard )
	void ReplayBuildingEffects( int32 bucketId, bool playBuildEffect ) {}
	UFUNCTION( Exec, CheatBoard )
	void SetBuildingBucketHidden( int32 bucketId, bool hidden ) {}
	UFUNCTION( Exec, CheatBoard )
	void SetFactoryDetailReplication( bool enable ) { GCheatFactoryDetailReplication = enable; }
	UFUNCTION( Exec )
	bool SetFactoryDetailReplication_Get() { return GCheatFactoryDetailReplication; }
	/** Splits each belt in its middle. Does nothing on a client. */
	UFUNCTION( Exec )
	void SplitAllConveyors();
	/** Merges the belts of the world into one. Does nothing on a client, or unless they form a single chain of one class. */
	UFUNCTION( Exec )
	void MergeAllConveyors();

	// --- Power circuits. KRCheatManager_Factory.cpp ---

	/** Has no effect: circuits rebuild themselves when they change. */
	UFUNCTION( Exec )
	void Circuit_RebuildAll() { Server_Circuit_RebuildAll(); }
	UFUNCTION( Server, Reliable )
	void Server_Circuit_RebuildAll();
	/** Resets the fuses of the circuits with the identifiers 0 to 99. */
	UFUNCTION( Exec )
	void Circuit_ResetFuses() { Server_Circuit_ResetFuses(); }
	UFUNCTION( Server, Reliable )
	void Server_Circuit_ResetFuses();
	UFUNCTION( Exec )
	void Circuit_DumpCircuitsToLog();
	/** These two only log that they change nothing: a component that is twice in a circuit would corrupt it. */
	UFUNCTION( Exec )
	void Circuit_Bug_InsertDupeComponentIntoCircuit( int32 target );
	UFUNCTION( Exec )
	void Circuit_Bug_InsertDupeComponentIntoAnotherCircuit( int32 source, int32 target );

	// --- Pipes. KRCheatManager_Pipes.cpp. Volumes are in cubic metres. Clients have no pipe networks to change ---

	/** Fills the first integrant of each network, overfill included. */
	UFUNCTION( Exec )
	void Pipe_FillFirstInEachNetwork() { Server_Pipe_FillFirstInEachNetwork(); }
	UFUNCTION( Server, Reliable )
	void Server_Pipe_FillFirstInEachNetwork();
	UFUNCTION( Exec )
	void Pipe_EmptyAll() { Server_Pipe_EmptyAll(); }
	UFUNCTION( Server, Reliable )
	void Server_Pipe_EmptyAll();
	/** Empties all fluid boxes and stops their flow. */
	UFUNCTION( Exec )
	void Pipe_ResetAll() { Server_Pipe_ResetAll(); }
	UFUNCTION( Server, Reliable )
	void Server_Pipe_ResetAll();
	/** Sets the flow limit of all fluid boxes, in cubic metres per second. */
	UFUNCTION( Exec )
	void Pipe_TweakMaximumFlow( float rate );
	UFUNCTION( Exec )
	void Pipe_TweakPressureLoss( float pressureLoss );
	/** Sets the overfill of the fluid boxes that have more than a tenth, and the share of all overfill that counts for pressure. */
	UFUNCTION( Exec )
	void Pipe_TweakOverfill( float maxOverfillPct, float maxOverfillForPressure );
	/** Raises the maximum content of smaller fluid boxes, and on request their content in proportion. */
	UFUNCTION( Exec )
	void Pipe_TweakMinimumMaxContent( float minimumMaxContent, bool keepRelativeContent );
	UFUNCTION( Exec )
	void Pipe_TweakGravity( float gravity );
	UFUNCTION( Exec )
	void Pipe_TweakFluidFriction( float fluidFriction );
	UFUNCTION( Exec )
	void Pipe_TweakFluidDensity( float fluidDensity );
	UFUNCTION( Exec )
	void Pipe_TweakFluidViscosity( float fluidViscosity );
	UFUNCTION( Exec )
	void Pipe_PrintTweakables();
	/** Logs the smallest fluid box of each network, and warns if it cannot take its flow in one factory step. */
	UFUNCTION( Exec )
	void Pipe_PrintMinSizes();
	UFUNCTION( Exec )
	void Pipe_SetVerboseLoggingOnAimedFluidBox( bool enabled );
	UFUNCTION( Exec )
	void Pipe_EnableProbingOnAimedIntegrant();
	UFUNCTION( Exec )
	void Pipe_DisableProbingOnAimedIntegrant();
	UFUNCTION( Exec )
	void Pipe_ClearProbingOnAllPipe();
	/** Adds the network of the building that the player could use now. */
	UFUNCTION( Exec )
	void Pipe_AddSelectedNetworkToDisplayDebugList();
	UFUNCTION( Exec )
	void Pipe_ClearDisplayDebugList();

	// --- Trains. KRCheatManager_Transport.cpp. Those without a server call do nothing on a client ---

	/** Lets all trains drive themselves, or only those with a time table. */
	UFUNCTION( Exec )
	void Trains_EnableSelfDriving( bool requireValidTimeTable );
	UFUNCTION( Exec )
	void Trains_DisableSelfDriving();
	/** Toggles self-driving for the trains whose name contains the tag, whatever its case. */
	UFUNCTION( Exec )
	void Trains_EnableSelfDrivingForTestCase( FString trainNameTag );
	/** Empties the freight cars with solid items. Fills each slot of the cars that were empty before with a share of a stack of the first solid item. */
	UFUNCTION( Exec )
	void Trains_FillAllFreightCars( float pct ) { Server_Trains_FillAllFreightCars( pct ); }
	UFUNCTION( Server, Reliable )
	void Server_Trains_FillAllFreightCars( float pct );
	UFUNCTION( Exec )
	void Trains_EmptyAllFreightCars() { Server_Trains_EmptyAllFreightCars(); }
	UFUNCTION( Server, Reliable )
	void Server_Trains_EmptyAllFreightCars();
	UFUNCTION( Exec )
	void Trains_RerailAll() { Server_Trains_RerailAll(); }
	UFUNCTION( Server, Reliable )
	void Server_Trains_RerailAll();
	UFUNCTION( Exec )
	void Trains_MarkTrackGraphsAsChanged() { Server_Trains_MarkTrackGraphsAsChanged(); }
	UFUNCTION( Server, Reliable )
	void Server_Trains_MarkTrackGraphsAsChanged();
	UFUNCTION( Exec )
	void Trains_MarkTrackGraphsForRebuild() { Server_Trains_MarkTrackGraphsForRebuild(); }
	UFUNCTION( Server, Reliable )
	void Server_Trains_MarkTrackGraphsForRebuild();
	/** Destroys all trains, time tables and station identifiers. */
	UFUNCTION( Exec )
	void PurgeAllTrainState() { Server_PurgeAllTrainState(); }
	UFUNCTION( Server, Reliable )
	void Server_PurgeAllTrainState();

	// --- Vehicles and drones. KRCheatManager_Transport.cpp ---

	/** Spawns vehicles around the point that the character looks at. */
	UFUNCTION( Exec, CheatBoard )
	void Vehicle_SpawnNew( TSubclassOf<AKRVehicle> vehicleClass, int32 numToSpawn ) { Server_Vehicle_SpawnNew( vehicleClass, numToSpawn ); }
	UFUNCTION( Server, Reliable )
	void Server_Vehicle_SpawnNew( TSubclassOf<AKRVehicle> vehicleClass, int32 numToSpawn );
	/** Lifts the vehicle that the player drives, and turns it onto its roof. */
	UFUNCTION( Exec, CheatBoard )
	void Vehicle_FlipDrivenVehicle();
	UFUNCTION( Server, Reliable )
	void Server_Vehicle_FlipDrivenVehicle( AKRWheeledVehicle* vehicle );
	UFUNCTION( Exec )
	void Vehicle_ResetDeadlocks() { Server_Vehicle_ResetDeadlocks(); }
	UFUNCTION( Server, Reliable )
	void Server_Vehicle_ResetDeadlocks();
	UFUNCTION( Exec )
	void Vehicle_ResetTheChosenVehicle() { Server_Vehicle_ResetTheChosenVehicle(); }
	UFUNCTION( Server, Reliable )
	void Server_Vehicle_ResetTheChosenVehicle();
	/** Sends the idle drones without a home station to the character. */
	UFUNCTION( Exec, CheatBoard )
	void Vehicle_BringIdleDrones() { Server_Vehicle_BringIdleDrones(); }
	UFUNCTION( Server, Reliable )
	void Server_Vehicle_BringIdleDrones();
	UFUNCTION( Exec, CheatBoard )
	void Vehicle_DumpInfoAboutLookedAtVehicle();

	// --- Cleaning up a save. KRCheatManager_Diagnostics.cpp ---

	/** Destroys the bodies of absent players. On request, the character of the player who types the cheat first gets all their items. */
	UFUNCTION( Exec, CheatBoard )
	void PurgeInactiveClientsFromSave( bool fetchInventories );
	UFUNCTION( Server, Reliable )
	void Server_PurgeInactiveClientsFromSave( AKRCharacterPlayer* characterToReceiveInventories, bool fetchInventories );
	UFUNCTION( Exec, CheatBoard )
	void PurgeAllBeaconsFromSave() { Server_PurgeAllBeaconsFromSave(); }
	UFUNCTION( Server, Reliable )
	void Server_PurgeAllBeaconsFromSave();
	UFUNCTION( Exec, CheatBoard )
	void PurgeDeathMarkersFromSave() { Server_PurgeDeathMarkersFromSave(); }
	UFUNCTION( Server, Reliable )
	void Server_PurgeDeathMarkersFromSave();

	// --- The online session, and reports to the log. KRCheatManager_Diagnostics.cpp ---

	UFUNCTION( Exec )
	void Online_UpdateGameSession();
	UFUNCTION( Exec )
	void Online_TriggerPresenceUpdate();
	UFUNCTION( Exec )
	void Online_DumpConnectionString();
	UFUNCTION( Exec, CheatBoard )
	void DumpComponentCounts();
	/** Counts the replicated actors that are never dormant, by class. */
	UFUNCTION( Exec, CheatBoard )
	void DumpNonDormantActors();
	UFUNCTION( Exec, CheatBoard )
	void DumpActiveGPUParticles();
	UFUNCTION( Exec, CheatBoard )
	void DumpPlayerStates();
	UFUNCTION( Exec, CheatBoard )
	void DumpItemPickups();
	UFUNCTION( Exec, CheatBoard )
	void DumpActorRepresentations();
	UFUNCTION( Exec, CheatBoard )
	void DumpSignificanceManagedObjects();
	/** Blocks the game for some milliseconds, up to a minute. */
	UFUNCTION( Exec )
	void HitchNow( float ms );
	UFUNCTION( Exec )
	void RunHardwareBenchmark( int32 WorkScale, float CPUMultiplier, float GPUMultiplier );
	/** Has no effect. */
	UFUNCTION( Exec, CheatBoard )
	void Audio_ToggleLandingDebug() {}

	// --- Photo mode, camera and HUD. KRCheatManager_Presentation.cpp ---

	UFUNCTION( Exec, CheatBoard )
	void Photo_ToggleAdvancedPhotoMode();
	UFUNCTION( Exec, CheatBoard )
	void Photo_ToggleDebug();
	UFUNCTION( Exec, CheatBoard )
	void Photo_PlaySequence();
	/** Has no effect. */
	UFUNCTION( Exec, CheatBoard )
	void Photo_AddCurrentPlayerPosAndRot() {}
	UFUNCTION( Exec, CheatBoard )
	void Photo_ToggleSequencer();
	/** These four change the camera of the advanced photo mode, and tell the player when that mode is off. */
	UFUNCTION( Exec, CheatBoard )
	void Photo_SetManualFocusDistance( float manualFocusDistance );
	UFUNCTION( Exec, CheatBoard )
	void Photo_SetAperture( float aperture );
	UFUNCTION( Exec, CheatBoard )
	void Photo_FocusTrackLookedAtObject();
	UFUNCTION( Exec, CheatBoard )
	void Photo_ResetToDefault();
	/** Switches between first and third person. */
	UFUNCTION( Exec, CheatBoard )
	void ToggleCameraMode();
	UFUNCTION( Exec, CheatBoard )
	void HiddenHUDMode( bool enable );
	UFUNCTION( Exec, CheatBoard )
	bool HiddenHUDMode_Get() const;
	/** Hides the HUD for screenshots. */
	UFUNCTION( Exec, CheatBoard )
	void TavriMode( bool enable );
	UFUNCTION( Exec, CheatBoard )
	bool TavriMode_Get();
	UFUNCTION( Exec )
	void ShowSequenceList();
	/** Lets the next message appear at once. */
	UFUNCTION( Exec, CheatBoard )
	void ClearMessageCooldown();

	// --- The memory of the cheat board. It lives in the class default object, and is saved with the user's configuration ---

	UPROPERTY( Config )
	TMap<TSoftObjectPtr<UFunction>, FCheatBoardFunctionSelectionData> mLastRememberedFunctionSelections;

	/** For the list of all cheats. */
	UPROPERTY( Config )
	FCheatBoardParamSelectionData mCheatBoardLastFilterValue;

protected:
	/** The path of categories under which the cheat board lists a cheat, such as "World|Creatures:20". The number after the colon sorts it. */
	UPROPERTY( EditDefaultsOnly, Category = "Cheat Board" )
	TMap<FString, FString> mFunctionCategories;

	/** The classes whose actors are marked. */
	UPROPERTY( Transient )
	TArray<TSubclassOf<AActor>> mHighlightedActorClasses;

private:
	AKRPlayerController* GetCaller() const;
	AKRPlayerState* GetCallersPlayerState() const;
	APawn* GetPawn() const;
	AKRCharacterPlayer* GetCharacter() const;
	AKRHUD* GetHUD() const;
	/** Returns whether a server call may act on an actor that a client names. The client can also name a class default object. */
	bool IsInWorld( const AActor* actor ) const;

	/** Changes one of the player's colors. Does nothing if the text is none. */
	void SetPlayerCustomizationColor( const FString& hex, FLinearColor FPlayerCustomizationData::* color ) const;
	/** Marks the actors of a class, or stops marking them. */
	void ToggleHighlight( TSubclassOf<AActor> actorClass );
	/** Returns the camera of the advanced photo mode. If that mode is off, tells the player so and returns null. */
	UKRCineCameraComponent* FindPhotoModeCamera() const;

	/** The next call of Internal_HighlightPickupables. */
	FTimerHandle mHighlightTimer;
};
