/*
 * Spawns a world's subsystems, applies the user settings when play begins, and gives materials and
 * other code access to facts about the level. PreInitializeComponents fills the subsystem members
 * early, so that NotifyBeginPlay can initialize foliage removal after the actors have begun play.
 * The fog and sky getters share one lookup that keeps its result in weak pointers. Serialize also
 * steps over an object array that one older level version contains.
 */
#include "KRWorldSettings.h"

#include "AkAudioEvent.h"
#include "Atmosphere/KRAtmosphereVolume.h"
#include "Atmosphere/KRSkySphere.h"
#include "Audio/KRAmbientVolume.h"
#include "Audio/KRAudioVolumeSubsystem.h"
#include "Audio/KRVoiceChatAudioMeterSubsystem.h"
#include "Components/SkyAtmosphereComponent.h"
#include "Conveyors/KRConveyorItemSubSystem.h"
#include "Engine/Engine.h"
#include "Engine/ExponentialHeightFog.h"
#include "Engine/Level.h"
#include "Engine/World.h"
#include "Factory/KRBuildableSubsystem.h"
#include "Factory/KRLightweightBuildableSubsystem.h"
#include "KRLogCategories.h"
#include "KRSubsystemClasses.h"
#include "Map/KRMapFunctionLibrary.h"
#include "Map/KRMinimapCaptureActor.h"
#include "Materials/MaterialParameterCollection.h"
#include "Materials/MaterialParameterCollectionInstance.h"
#include "Player/KRPhotoModeManager.h"
#include "Save/KRCustomVersions.h"
#include "Settings/KRGameUserSettings.h"
#include "SpawnSubsystem.h"
#include "World/KREnvironmentSettings.h"
#include "World/KRFoliageRemovalSubsystem.h"
#include "World/KRTimeSubsystem.h"
#include "World/KRWaterVolume.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRWorldSettings )

AKRWorldSettings* AKRWorldSettings::Get( const UObject* worldContext )
{
	// A context without a world gives null here, and the other overload passes that null on.
	return Get( static_cast<const UWorld*>( GEngine->GetWorldFromContextObject( worldContext, EGetWorldErrorMode::ReturnNull ) ) );
}

AKRWorldSettings* AKRWorldSettings::Get( const UWorld* world )
{
	// The second false turns off the engine's check, so a world without settings gives null
	// instead of an assertion.
	return IsValid( world ) ? Cast<AKRWorldSettings>( world->GetWorldSettings( false, false ) ) : nullptr;
}

void AKRWorldSettings::PreInitializeComponents()
{
	Super::PreInitializeComponents();

	const UKRSubsystemClasses& Classes = UKRSubsystemClasses::Get();
	// A foliage subsystem that is already set is kept, and its class is not even loaded. The time
	// subsystem below gets the same treatment.
	if( !mFoliageRemovalSubsystem )
	{
		SpawnSubsystem( mFoliageRemovalSubsystem, Classes.mFoliageRemovalSubsystemClass.LoadSynchronous(), TEXT( "FoliageRemovalSubsystem" ) );
	}
	SpawnSubsystem( mAudioVolumeSubsystem, AKRAudioVolumeSubsystem::StaticClass(), TEXT( "AudioVolumeSubsystem" ) );
	SpawnSubsystem( mVoiceChatAudioMeterSubsystem, Classes.mVoiceChatAudioMeterSubsystemClass.Get(), TEXT( "VoiceChatAudioMeterSubsystem" ) );
	SpawnSubsystem( mBuildableSubsystem, Classes.mBuildableSubsystemClass.Get(), TEXT( "BuildableSubsystem" ) );
	SpawnSubsystem( mLightweightBuildableSubsystem, Classes.mLightweightBuildableSubsystemClass.Get(), TEXT( "LightweightBuildableSubsystem" ) );
	SpawnSubsystem( mPhotoModeManager, Classes.mPhotoModeManagerClass.LoadSynchronous(), TEXT( "PhotoModeManager" ) );
	if( !mTimeOfDaySubsystem )
	{
		SpawnSubsystem( mTimeOfDaySubsystem, Classes.mTimeSubsystemClass.LoadSynchronous(), TEXT( "TimeSubsystem" ) );
	}
}

template<class T> void AKRWorldSettings::SpawnSubsystem( TObjectPtr<T>& out_spawnedSubsystem, TSubclassOf<AInfo> spawnClass, FName spawnName )
{
	const ULevel* const Level = GetLevel();
	// Every level has a world settings actor of its own. Without this test, each streamed sublevel
	// would spawn another set of subsystems.
	if( Level && Level == GetWorld()->PersistentLevel )
	{
		SpawnSubsystemFor( this, TEXT( "AKRWorldSettings" ), out_spawnedSubsystem, TSoftClassPtr<AInfo>( spawnClass.Get() ), spawnName );
	}

	// A client spawns its own copy of a replicated subsystem. Other actors may arrive before the server's, and it must not act as their server meanwhile.
	if( out_spawnedSubsystem && out_spawnedSubsystem->GetIsReplicated() && IsNetMode( NM_Client ) )
	{
		// An actor spawned locally starts with the authority role. The exchange gives it the
		// remote role instead, so HasAuthority() is false for it on the client.
		out_spawnedSubsystem->ExchangeNetRoles( true );
	}
}

void AKRWorldSettings::NotifyBeginPlay()
{
	// Has to be read before the parent's call, which starts play and sets this state. Read
	// afterwards, even the first call would look like a repeated one and skip the setup below.
	const bool HadBegunPlay = GetWorld()->HasBegunPlay();
	Super::NotifyBeginPlay();
	if( HadBegunPlay )
	{
		return;
	}

	if( AKRFoliageRemovalSubsystem* const FoliageRemoval = AKRFoliageRemovalSubsystem::Get( GetWorld() ) )
	{
		FoliageRemoval->Init();
	}
	if( UKRGameUserSettings* const UserSettings = UKRGameUserSettings::GetKRGameUserSettings() )
	{
		UserSettings->ApplyHologramColoursToCollectionParameterInstance( GetWorld() );
		UserSettings->UpdateFoliageLoadingDistance( GetWorld() );
		UserSettings->UpdatePaniniFOVScaling();
	}
}

// Asserts when it is reached, so a class whose dependencies are gathered has to override the
// event.
void AKRWorldSettings::GatherDependencies_Implementation( TArray<UObject*>& out_dependentObjects ) { checkNoEntry(); }

// Reads or writes the parent's data first; the extra array of version 22 follows directly after
// it.
void AKRWorldSettings::Serialize( FArchive& Ar )
{
	Super::Serialize( Ar );
	// Registers the custom version with an archive that is being saved. On loading, CustomVer
	// below returns the number that was stored with the level.
	Ar.UsingCustomVersion( FTessellarisCustomVersion::GUID );
	if( Ar.IsSaveGame() )
	{
		return;
	}

	constexpr int32 VersionWithUnusedObjects = 22;
	const int32 Version = Ar.CustomVer( FTessellarisCustomVersion::GUID );
	UE_LOG( LogSave, Log, TEXT( "%s, %d, %d, %d" ), *GetName(), int32( Ar.IsLoading() ), Version, VersionWithUnusedObjects );
	// The array is expected in version 22 alone, so at 21 or 23 nothing more is read. Levels with
	// "_LOD" in their full name are taken to lack it even at 22.
	if( Ar.IsLoading() && Version == VersionWithUnusedObjects && !GetFullNameSafe( GetLevel() ).Contains( TEXT( "_LOD" ) ) )
	{
		TArray<UObject*> Unused;
		// The objects are dropped, but the read moves the archive past them. Without it, whatever
		// reads next would start in the middle of the array.
		Ar << Unused;
	}
}

void AKRWorldSettings::UpdateWorldBounds()
{
	const UMaterialParameterCollection* const Collection = UKREnvironmentSettings::GetWorldBoundsParameters();
	if( !Collection )
	{
		return;
	}
	FVector2D Min, Max;
	UKRMapFunctionLibrary::GetWorldBounds( this, Min, Max );
	UMaterialParameterCollectionInstance* const Parameters = GetWorld()->GetParameterCollectionInstance( Collection );
	Parameters->SetVectorParameterValue( UKREnvironmentSettings::WorldBoundsMinName, FLinearColor( Min.X, Min.Y, 0.f, 1.f ) );
	// Materials get the size instead of the maximum: bounds from (-100, -50) to (300, 150) send
	// the minimum (-100, -50) and the extent (400, 200).
	Parameters->SetVectorParameterValue( UKREnvironmentSettings::WorldBoundsExtentName, FLinearColor( Max.X - Min.X, Max.Y - Min.Y, 0.f, 1.f ) );
}

/** Looks among the loaded actors, and remembers what it found. */
template<class T> static T* ResolveLevelActor( const TSoftObjectPtr<T>& Reference, TWeakObjectPtr<T>& Cache )
{
	// The weak pointer turns null once its actor is destroyed, so an actor that streams out and in
	// again is looked up afresh.
	if( T* const Cached = Cache.Get() )
	{
		return Cached;
	}
	// ResolveObject finds only what is already in memory and never loads the level. While the
	// actor is absent the cache stays null, so the next call tries again.
	T* const Actor = Cast<T>( Reference.ToSoftObjectPath().ResolveObject() );
	Cache = Actor;
	return IsValid( Actor ) ? Actor : nullptr;
}

AExponentialHeightFog* AKRWorldSettings::GetExponentialHeightFog() const { return ResolveLevelActor( mExponentialHeightFog, mCachedExponentialHeightFog ); }

ASkyAtmosphere* AKRWorldSettings::GetSkyAtmosphere() const { return ResolveLevelActor( mSkyAtmosphere, mCachedSkyAtmosphere ); }

AKRSkySphere* AKRWorldSettings::GetSkySphere() const { return ResolveLevelActor( mSkySphere, mCachedSkySphere ); }
