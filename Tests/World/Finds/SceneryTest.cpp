/*
 * Covers the scenery of the world: map areas, water, spore flowers, wreckage, wisps, rivers,
 * decorations, and explosives among plants. The tests place an actor, often with its fields set by
 * SetValue, let time pass and read the outcome. Some events are observed from outside: classes
 * made on the spot bind them to static functions that count calls, and powder heaps count their
 * explosions in a static field. Such counters outlive a test and carry over to the next unless
 * they are reset.
 */
#include "AkAudioEvent.h"
#include "AkComponent.h"
#include "Atmosphere/KRSharedPostProcessSettings.h"
#include "Audio/KRSoundSplineComponent.h"
#include "Components/BoxComponent.h"
#include "Components/HierarchicalInstancedStaticMeshComponent.h"
#include "ContentClass.h"
#include "CountActors.h"
#include "Engine/StaticMesh.h"
#include "Equipment/KRProjectileMovementComponent.h"
#include "FindsFixture.h"
#include "FindsTypes.h"
#include "FoliageType_InstancedStaticMesh.h"
#include "InstancedFoliageActor.h"
#include "Interfaces/Interface_PostProcessVolume.h"
#include "KRBlueprintFunctionLibrary.h"
#include "KRGameState.h"
#include "LocalPlayer.h"
#include "Particles/ParticleSystem.h"
#include "Particles/ParticleSystemComponent.h"
#include "Rendering/KRSignificanceManager.h"
#include "SetValue.h"
#include "UObject/UObjectIterator.h"
#include "World/KRDecorationActor.h"
#include "World/KRDestructiveProjectile.h"
#include "World/KRFoliageRemovalSubsystem.h"
#include "World/KRFoliageResourceUserData.h"
#include "World/KRRiverSpline.h"
#include "World/KRVolumeMapArea.h"
#include "World/KRWaterVolume.h"

APowderHeap::APowderHeap()
{
	UBoxComponent* const Box = CreateDefaultSubobject<UBoxComponent>(TEXT("Box"));
	Box->SetCollisionProfileName(TEXT("BlockAll"));
	RootComponent = Box;
}

// The cause must have been handed over through SetDestructionInfo before, since its event may be
// called here. The heap does not destroy itself; the tests expect it to be gone once the explosion
// is over.
bool APowderHeap::NotifyExploded_Implementation()
{
	++NumExploded;
	// The flag is cleared before the event runs, because the second explosion can come back into
	// this method on the same heap. Were it cleared afterwards, each explosion would start another
	// without end.
	if (std::exchange(bSetsOffCause, false))
	{
		Causer->ProcessEvent(Causer->FindFunction(TEXT("OnExplode")), nullptr);
	}
	return true;
}

class Scenery : public FHandsFixture
{
public:
	/** Lets a pot of pitch explode in the air. */
	void BlowUp(UWorld* World, const FVector& Place)
	{
		AKRDestructiveProjectile* const Pot = World->SpawnActorDeferred<AKRDestructiveProjectile>(
			LoadContentClass(TEXT("Weapons/Projectile_PitchPot")), FTransform(Place));
		// The lifespan has to be set before spawning finishes, when the projectile begins play.
		// With 0.1 seconds to live and its speed taken away, the pot goes off at Place within the
		// 0.3 seconds that follow.
		Pot->mProjectileLifespan = 0.1f;
		Pot->FinishSpawning(FTransform(Place));
		Pot->GetProjectileMovement()->Velocity = FVector::ZeroVector;
		Advance(0.3);
	}
};

TEST_F(Scenery, APlayerVisitsAMapAreaByMovingIntoIt)
{
	FTestWorld& World = OpenCourse();
	UClass* const Hollow = LoadContentClass(TEXT("Map/Area_FumeHollow"));
	const FVector Site(0, -5000, 0);
	const auto SpawnArea = [&](UClass* Area)
	{
		const FTransform Place(FQuat::Identity, Site + FVector(600, 0, 0), FVector(3));
		AKRVolumeMapArea* const Volume = World->SpawnActorDeferred<AKRVolumeMapArea>(AKRVolumeMapArea::StaticClass(), Place);
		SetValue(Volume, TEXT("mMapArea"), Area);
		Volume->FinishSpawning(Place);
	};
	// A volume with no area lies at the same place. It is entered too and must not disturb the
	// visit to the real one.
	SpawnArea(nullptr);
	SpawnArea(Hollow);
	const AKRGameState* const State = World->GetGameState<AKRGameState>();
	Place(Walker, Site + FVector(600, 0, 0));
	Advance(0.5);
	EXPECT_FALSE(State->IsMapAreaVisisted(Hollow)) << "Whoever appears inside has not walked in.";
	Place(Walker, Site);
	Push(FVector::ForwardVector, 2.0);
	EXPECT_TRUE(State->IsMapAreaVisisted(Hollow));
}

TEST_F(Scenery, WaterSplashesAsLoudAsThePawnIsFast)
{
	FTestWorld& World = OpenCourse();
	UClass* const Splashes = MakeContentClass(TEXT("Splashes"), UKRWaterAudio::StaticClass(),
		{ { TEXT("OnCameraEnteredWater"), TEXT("/Script/TestFinds.DivingEvents:Dive") },
			{ TEXT("OnCameraExitedWater"), TEXT("/Script/TestFinds.DivingEvents:Surface") } });
	UAkAudioEvent* const Small = NewObject<UAkAudioEvent>();
	UAkAudioEvent* const Big = NewObject<UAkAudioEvent>();
	UKRWaterAudio* const Audio = ChangeDefaults<UKRWaterAudio>(Splashes);
	// The entry with the highest threshold not above the speed decides: 499 gives Small and 500
	// gives Big. At 600 the entry for 500 holds no sound, and the result is null rather than a
	// fall back to Small.
	const struct
	{
		TArray<FPawnImpactAudio> Map;
		double Speed;
		UAkAudioEvent* Expected;
	} Cases[] = { { {}, 900, nullptr }, { { { 100, Small } }, 50, nullptr }, { { { 0, Small }, { 500, Big } }, 0, Small },
		{ { { 0, Small }, { 500, Big } }, 499, Small }, { { { 0, Small }, { 500, Big } }, 500, Big }, { { { 0, Small }, { 500, nullptr } }, 600, nullptr } };
	for (const auto& Case : Cases)
	{
		SetValue(Audio, TEXT("mImpactAudioMap"), Case.Map);
		// The sideways speed of 2000 would pass every threshold in the table, so the results hold
		// only if just the fall counts.
		Movement->Velocity = FVector(2000, 0, -Case.Speed);
		EXPECT_EQ(Audio->GetImpactEvent(Walker), Case.Expected) << Case.Speed;
	}

	UDivingEvents::Depth = 0;
	SetValue(Audio, TEXT("mImpactAudioMap"), TArray<FPawnImpactAudio>{ { 0, Small }, { 500, Big } });
	AKRWaterVolume* const Pool = FindActor<AKRWaterVolume>(World);
	SetValue(Pool, TEXT("mWaterAudio"), TSubclassOf<UKRWaterAudio>(Splashes));
	SetValue(Pool, TEXT("mPostProcessSettings"), TSubclassOf<UKRSharedPostProcessSettings>(LoadContentClass(TEXT("DamageTypes/PostProcess_MarshGas"))));
	const auto Hears = [&](UAkAudioEvent* Event)
	{
		const TInlineComponentArray<UAkComponent*> Sounds(Walker);
		return Sounds.ContainsByPredicate([Event](const UAkComponent* Sound) { return Sound->GetActiveEvents().Contains(Event); });
	};
	Place(Walker, Pool->GetActorLocation());
	Advance(0.5);
	EXPECT_FALSE(Hears(Small) || Hears(Big));
	Place(Walker, Pool->GetActorLocation() + FVector(0, 0, 800));
	Advance(2.0);
	EXPECT_TRUE(Hears(Big));
	ASSERT_TRUE(World->PostProcessVolumes.Contains(Pool)) << "The player is near.";
	EXPECT_TRUE(Pool->GetProperties().bIsEnabled);

	Place(Walker, Pool->GetActorLocation());
	Advance(0.3);
	EXPECT_EQ(UDivingEvents::Depth, 1);
	// The camera is still under water here. Losing significance has to send the exit event itself,
	// which takes Depth from 1 to 0.
	IKRSignificanceInterface::Execute_LostSignificance(Pool);
	EXPECT_EQ(UDivingEvents::Depth, 0) << "He would hear the water for ever.";
}

TEST_F(Scenery, ASporeFlowerDiesOfWhatBreaksRocks)
{
	FTestWorld& World = OpenCourse();
	UClass* const Class = MakeContentClass(
		TEXT("TestFlower"), AKRSporeFlower::StaticClass(), { { TEXT("OnDied"), TEXT("/Script/TestFinds.FlowerEvents:Die") } });
	UClass* const Blast = LoadContentClass(TEXT("DamageTypes/DamageType_Blast"));
	// With 2 seconds to die, the flower stays for a while and reports its death once; with 0 it is
	// gone within TakeDamage and reports nothing. The weak pointer lets the test ask about a
	// flower that may no longer exist.
	for (const float DeathTime : { 2.f, 0.f })
	{
		UFlowerEvents::NumDied = 0;
		const TWeakObjectPtr<AKRSporeFlower> Flower = World->SpawnActor<AKRSporeFlower>(Class, FTransform::Identity);
		SetValue(Flower.Get(), TEXT("mDeathTime"), DeathTime);
		for (UClass* const Harmless : { static_cast<UClass*>(nullptr), UDamageType::StaticClass(), LoadContentClass(TEXT("DamageTypes/DamageType_Hit")) })
		{
			EXPECT_EQ(Flower->TakeDamage(5.f, FDamageEvent(Harmless), nullptr, nullptr), 0.f);
		}
		EXPECT_EQ(Flower->GetLifeSpan(), 0.f);
		Flower->TakeDamage(5.f, FDamageEvent(Blast), nullptr, nullptr);
		EXPECT_EQ(IsValid(Flower.Get()), DeathTime > 0.f);
		EXPECT_EQ(UFlowerEvents::NumDied, DeathTime > 0.f ? 1 : 0);
		Advance(2.5);
		EXPECT_FALSE(IsValid(Flower.Get()));
	}
}

TEST_F(Scenery, WreckageSmouldersOnlyWhileAPlayerIsNear)
{
	FTestWorld& World = OpenCourse();
	const FVector Site(0, -5000, 0);
	const AActor* const Plate = World->SpawnActor<AActor>(LoadContentClass(TEXT("World/Wreckage_HullPlate")), FTransform(Site + FVector(300, 0, 0)));
	const auto* const Embers = Plate->FindComponentByClass<UParticleSystemComponent>();
	const auto* const Sound = Plate->FindComponentByClass<UAkComponent>();
	// Near, far and near again: the last step checks that embers and sound come back. The pointers
	// stay the same throughout, so the sound component has to be unregistered and registered
	// again, not replaced.
	for (const double Distance : { 0.0, 12000.0, 0.0 })
	{
		SCOPED_TRACE(Distance);
		const bool bIsNear = Distance == 0.0;
		Place(Walker, Site - FVector(0, Distance, 0));
		Advance(3.0);
		EXPECT_EQ(Embers->IsActive(), bIsNear);
		EXPECT_EQ(Embers->IsComponentTickEnabled(), bIsNear);
		EXPECT_EQ(Sound->IsRegistered(), bIsNear);
		EXPECT_EQ(Sound->GetActiveEvents().Num(), bIsNear ? 1 : 0);
	}
}

TEST_F(Scenery, AWispTicksAndHearsOfSignificanceOnlyWithoutAManager)
{
	FTestWorld& World = OpenCourse();
	UKRSignificanceManager* const Manager = UKRBlueprintFunctionLibrary::GetSignificanceManager(World.Get());
	for (const bool bIsEnabled : { true, false })
	{
		// The switch has to be set before the wisp spawns. With the manager on, the wisp is
		// prepared and hears nothing more; with it off, it skips that step and gains significance
		// without waiting for a player.
		Manager->mIsEnabled = bIsEnabled;
		AWisp* const Wisp = World->SpawnActor<AWisp>();
		Advance(0.5);
		EXPECT_EQ(Wisp->Events, bIsEnabled ? TEXT("S") : TEXT("G"));
		EXPECT_GT(Wisp->NumTicks, 0);
	}
}

TEST_F(Scenery, ARiverDropsTheEmittersThatItsLevelHasStored)
{
	AKRRiverSpline* const River = OpenCourse()->SpawnActor<AKRRiverSpline>();
	const TObjectPtr<UKRSoundSplineComponent> Stored = NewObject<UKRSoundSplineComponent>(River);
	Stored->RegisterComponent();
	SetValue(River, TEXT("mSoundSplineComponent"), Stored);
	// PostLoad is called by hand to act out the loading of a level. The component has to leave the
	// actor as well as be destroyed. Stored can still be asked about it, since no garbage
	// collection runs in between.
	River->PostLoad();
	EXPECT_FALSE(IsValid(Stored.Get()));
	EXPECT_FALSE(River->FindComponentByClass<UKRSoundSplineComponent>());
}

TEST_F(Scenery, ADecorationIsLaidDownAndPickedUpByWhoeverHasRoom)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	UClass* const Garland = Item(TEXT("Garland"));
	Slot(Ada.OnServer, TEXT("Garland"), 1);
	LookAt(Ada, FVector(250, -5000, 0));
	Tap(Ada, EKeys::LeftMouseButton);
	AKRDecorationActor* const Laid = FindActor<AKRDecorationActor>(*Server);
	ASSERT_TRUE(Laid);
	EXPECT_EQ(HandsOf(Ada.OnServer).GetNumItems(Garland), 0);

	CloseWorld(*Ada.Client);
	const FVector PlaceOfGarland = Laid->GetActorLocation();
	RestartServer();
	ASSERT_TRUE(FindActor<AKRDecorationActor>(*Server));
	EXPECT_TRUE(FindActor<AKRDecorationActor>(*Server)->GetActorLocation().Equals(PlaceOfGarland, 1.0));

	const FPlayer Ben = Enter(TEXT("Ben"));
	UKRInventoryComponent* const Bag = Ben.OnServer->GetInventory();
	// One mallet in each slot leaves no room, so the first press of E must change nothing.
	// Emptying slot 0 later is enough for the second press to succeed.
	for (int32 Index = 0; Index < Bag->GetSizeLinear(); ++Index)
	{
		Bag->AddStackToIndex(Index, FInventoryStack(1, Item(TEXT("Mallet"))));
	}
	Advance(0.3);
	LookAt(Ben, PlaceOfGarland + FVector(0, 0, 10));
	EXPECT_EQ(Ben.Own->GetBestUsableActor(), FindActor<AKRDecorationActor>(*Ben.Client));
	EXPECT_TRUE(Ben.Own->GetCachedLookAtDescription().ToString().Contains(TEXT("No room for the Garland")));
	Tap(Ben, EKeys::E);
	EXPECT_EQ(Bag->GetNumItems(Garland), 0);
	Bag->RemoveAllFromIndex(0);
	Advance(0.3);
	Tap(Ben, EKeys::E);
	EXPECT_EQ(Bag->GetNumItems(Garland), 1);
	EXPECT_FALSE(FindActor<AKRDecorationActor>(*Server));
}

TEST_F(Scenery, AnExplosiveClearsPlantsAndHeapsAndShowsWhatMattersMost)
{
	constexpr int32 NumOfKind = 40;
	const FTestWorld::FOptions Alone{ NM_Standalone };
	FTestWorld& World = OpenWorld(TEXT("/Tests/Maps/Garden"), Alone);
	AddLocalPlayer(World);
	Control(World);
	AInstancedFoliageActor* const Plants = FindActor<AInstancedFoliageActor>(World);
	const FVector Site(300, -800, 0);
	UHierarchicalInstancedStaticMeshComponent* Components[3];
	int32 NumBefore[3];
	for (int32 Kind = 0; const TCHAR* const Name : { TEXT("MossStone"), TEXT("BogberryBush"), TEXT("Sedge") })
	{
		UFoliageType_InstancedStaticMesh* const Type = LoadObject<UFoliageType_InstancedStaticMesh>(
			nullptr, *FString::Printf(TEXT("/Game/World/Plants.Foliage_%s"), Name));
		TArray<FTransform> Places;
		for (int32 Index = 0; Index < NumOfKind; ++Index)
		{
			// The places are turned into the space of the foliage actor. The 40 plants of a kind
			// stand 5 apart, from 0 to 195, and the rows of the three kinds lie 100 apart.
			Places.Add(FTransform(Site + FVector(Index * 5, Kind * 100, 0)).GetRelativeTransform(Plants->GetActorTransform()));
		}
		NumBefore[Kind] = Plants->FindInfo(Type) ? Plants->FindInfo(Type)->GetComponent()->GetInstanceCount() : 0;
		Components[Kind++] = Plants->AddFoliage(*Type, Places);
	}
	UKRFoliageResourceUserData* const Stones = Components[0]->GetStaticMesh()->GetAssetUserData<UKRFoliageResourceUserData>();
	const int32 OldPriority = Stones->mFXPriority;
	// The priority belongs to the mesh asset, which outlives this world, so the old value is put
	// back at the end.
	Stones->mFXPriority = 5;
	// The cache has to be filled after the plants have been added, so that it covers their
	// components too.
	AKRFoliageRemovalSubsystem::Get(World)->CacheFoliageHISMsForLevel(Plants->GetLevel());
	const TWeakObjectPtr<APowderHeap> Heap = World->SpawnActor<APowderHeap>(Site + FVector(100, -200, 0), FRotator::ZeroRotator);
	Advance(0.5);

	BlowUp(World, Site + FVector(100, 100, 250));

	EXPECT_EQ(Components[0]->GetInstanceCount(), NumBefore[0]);
	EXPECT_EQ(Components[1]->GetInstanceCount(), NumBefore[1]);
	EXPECT_EQ(Components[2]->GetInstanceCount(), NumBefore[2] + NumOfKind) << "Nothing removes sedge.";
	EXPECT_FALSE(IsValid(Heap.Get()));
	EXPECT_EQ(APowderHeap::NumExploded, 1);
	TMap<FString, int32> Effects;
	for (TObjectIterator<UParticleSystemComponent> It; It; ++It)
	{
		if (IsValid(*It) && It->GetWorld() == World && It->Template)
		{
			++Effects.FindOrAdd(It->Template->GetName());
		}
	}
	// All 40 added stones and 40 bushes go, but only 30 effects are expected. The stones alone are
	// more than 30 and have the higher priority, so none is left for the leaves.
	EXPECT_EQ(Effects.FindRef(TEXT("Particles_Splinters")), 30);
	EXPECT_EQ(Effects.FindRef(TEXT("Particles_Leaves")), 0);
	Stones->mFXPriority = OldPriority;
}

TEST_F(Scenery, WhatIsBlownUpMaySetOffTheExplosiveOnceMore)
{
	constexpr int32 NumHeaps = 8;
	FTestWorld& World = OpenWorld();
	const FVector Site(300, -800, 0);
	for (int32 Index = 0; Index < NumHeaps; ++Index)
	{
		World->SpawnActor<APowderHeap>(Site + FVector(Index * 40, 0, 0), FRotator::ZeroRotator);
	}
	APowderHeap::NumExploded = 0;
	APowderHeap::bSetsOffCause = true;
	BlowUp(World, Site + FVector(100, 100, 250));
	// Eight heaps and one repeat make 9. A higher number could mean that the outer explosion, when
	// it resumed, told heaps that the inner one had already dealt with.
	EXPECT_EQ(APowderHeap::NumExploded, NumHeaps + 1) << "the first heap hears of both explosions";
	EXPECT_EQ(CountActors<APowderHeap>(World), 0);
}
