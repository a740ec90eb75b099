// Components in a world, and the world's questions about them.
#include "SpaceWorld.h"

#include "AbstractInstanceManager.h"
#include "Async/ParallelFor.h"
#include "Components/BrushComponent.h"
#include "Containers/StringConv.h"
#include "Components/HierarchicalInstancedStaticMeshComponent.h"
#include "Components/SkeletalMeshComponent.h"
#include "Components/SplineMeshComponent.h"
#include "Engine/CollisionProfile.h"
#include "Engine/SkeletalMesh.h"
#include "Engine/StaticMeshSocket.h"
#include "GameFramework/PhysicsVolume.h"
#include "Landscape.h"
#include "LandscapeHeightfieldCollisionComponent.h"
#include "Misc/ConfigCacheIni.h"
#include "Misc/PackageName.h"
#include "Misc/Paths.h"
#include "PhysicalMaterials/PhysicalMaterial.h"
#include "SeedOf.h"

#include <gtest/gtest.h>

#include <vector>

namespace
{
	// Runs once before the first test. The configuration is loaded first because collision
	// profiles are read from it, and the mount point lets the content test load its mesh by
	// package path.
	struct FEngineEnvironment : testing::Environment
	{
		virtual void SetUp() override
		{
			FConfigCacheIni::InitializeConfigSystem();
			FPackageName::RegisterMountPoint(TEXT("/SpaceTests/"), FPaths::ProjectDir() + TEXT("Tests/Engine/Space/Content/"));
		}
	};
	// The registration happens during static initialization, ahead of the test run. GoogleTest
	// takes ownership of the environment, so it must not be deleted here.
	[[maybe_unused]] testing::Environment* const Engine = testing::AddGlobalTestEnvironment(new FEngineEnvironment);

	const FName BlockAll(TEXT("BlockAll")), OverlapAll(TEXT("OverlapAllDynamic")), PawnProfile(TEXT("Pawn"));

	// The converted text lives in a temporary that ends with the statement, so it is copied into
	// the string at once.
	std::string Plain(const FString& Text) { return std::string(TCHAR_TO_UTF8(*Text)); }

	// Turns hits into short names in their given order, with "!" after a blocking one, so a single
	// comparison covers order, identity and kind. Each hit must have a component.
	std::vector<std::string> Names(const TArray<FHitResult>& Hits)
	{
		std::vector<std::string> Result;
		for (const FHitResult& Hit : Hits)
		{
			Result.push_back(Plain(Hit.GetComponent()->GetName()) + (Hit.bBlockingHit ? "!" : ""));
		}
		return Result;
	}

	// Sets nothing but the local box, from half sizes: (100, 50, 50) gives a mesh of 200 by 100 by
	// 100 around its origin. Tests that need other shapes add a body setup themselves.
	UStaticMesh* MakeMesh(const FVector& HalfSize)
	{
		UStaticMesh* Mesh = NewObject<UStaticMesh>();
		Mesh->LocalBox = FBox(-HalfSize, HalfSize);
		return Mesh;
	}
}

TEST(SpaceProfiles, ComeFromTheConfiguration)
{
	const UCollisionProfile* Profiles = UCollisionProfile::Get();
	const struct
	{
		const TCHAR* Profile;
		ECollisionChannel Type;
		ECollisionEnabled::Type Enabled;
		ECollisionChannel Channel;
		ECollisionResponse Response;
	} Cases[] = {
		{ TEXT("BlockAll"), ECC_WorldStatic, ECollisionEnabled::QueryAndPhysics, ECC_Camera, ECR_Block },
		{ TEXT("BlockAllExceptCamera"), ECC_WorldStatic, ECollisionEnabled::QueryAndPhysics, ECC_Camera, ECR_Ignore },
		{ TEXT("NoCollision"), ECC_WorldStatic, ECollisionEnabled::NoCollision, ECC_GameTraceChannel5, ECR_Ignore },
		{ TEXT("BuildingMesh"), ECC_WorldStatic, ECollisionEnabled::QueryAndPhysics, ECC_GameTraceChannel4, ECR_Overlap }, // the channel's default
		{ TEXT("WireMesh"), ECC_GameTraceChannel16, ECollisionEnabled::QueryOnly, ECC_GameTraceChannel16, ECR_Block },
		{ TEXT("Pawn"), ECC_Pawn, ECollisionEnabled::QueryAndPhysics, ECC_GameTraceChannel5, ECR_Ignore }, // an engine profile, edited
	};
	for (const auto& Case : Cases)
	{
		SCOPED_TRACE(Plain(Case.Profile));
		const FCollisionResponseTemplate* Profile = Profiles->FindProfile(Case.Profile);
		// A missing profile ends the test here, since the checks after it dereference the pointer.
		ASSERT_TRUE(Profile);
		EXPECT_EQ(Profile->ObjectType, Case.Type);
		EXPECT_EQ(Profile->CollisionEnabled, Case.Enabled);
		EXPECT_EQ(Profile->ResponseToChannels.GetResponse(Case.Channel), Case.Response);
	}
	EXPECT_EQ(Profiles->FindProfile(TEXT("NoSuchProfile")), nullptr);
	EXPECT_EQ(UEngineTypes::ConvertToCollisionChannel(ObjectTypeQuery1), ECC_WorldStatic);
	// The query number counts trace types and is not a channel number: the third one maps to
	// GameTraceChannel5.
	EXPECT_EQ(UEngineTypes::ConvertToCollisionChannel(TraceTypeQuery3), ECC_GameTraceChannel5);
}

TEST(SpaceWorld, TracesFindComponentsAsTheyAreNow)
{
	FSpaceWorld World;
	UBoxComponent* Near = World.Cube(TEXT("Near"), BlockAll, FVector(500, 0, 0));
	UBoxComponent* Far = World.Cube(TEXT("Far"), BlockAll, FVector(1000, 0, 0));
	UPhysicalMaterial* Steel = NewObject<UPhysicalMaterial>();
	Far->SetPhysMaterialOverride(Steel);
	FHitResult Hit;
	// Every call writes into the shared Hit, so the checks that follow a call describe the latest
	// trace.
	const auto Trace = [&](FCollisionQueryParams Params = FCollisionQueryParams()) -> UPrimitiveComponent*
	{
		World->LineTraceSingleByChannel(Hit, FVector(0, 0, 0), FVector(5000, 0, 0), ECC_Visibility, Params);
		return Hit.GetComponent();
	};

	EXPECT_EQ(Trace(), Near);
	EXPECT_TRUE(Hit.bBlockingHit && !Hit.bStartPenetrating);
	EXPECT_EQ(Hit.GetActor(), Near->GetOwner());
	// The near cube reaches from 400 to 600 on X. The ray meets it after 400 of 5000 units, which
	// gives the time 0.08.
	EXPECT_NEAR(Hit.Distance, 400, 1e-2);
	EXPECT_NEAR(Hit.Time, 0.08, 1e-6);
	EXPECT_TRUE(Hit.ImpactPoint.Equals(FVector(400, 0, 0)));
	EXPECT_TRUE(Hit.ImpactNormal.Equals(FVector(-1, 0, 0)));
	EXPECT_EQ(Hit.TraceEnd, FVector(5000, 0, 0));

	FCollisionQueryParams Params;
	// Both cubes have actors of their own, so ignoring the owner of the near one leaves the far
	// one to be hit.
	Params.AddIgnoredActor(Near->GetOwner());
	Params.bReturnPhysicalMaterial = true;
	EXPECT_EQ(Trace(Params), Far);
	// The material is checked on a trace that asked for it through bReturnPhysicalMaterial; the
	// override on the component is what comes back.
	EXPECT_EQ(Hit.PhysMaterial, Steel);

	// Shifted to Y 300 the cube covers 200 to 400, clear of the ray at Y 0. The next trace has to
	// see that without a tick in between.
	Near->SetWorldLocation(FVector(500, 300, 0));
	EXPECT_EQ(Trace(), Far);
	Near->SetWorldLocation(FVector(500, 0, 0));
	Near->SetVisibility(false); // who is not seen still stands there
	EXPECT_EQ(Trace(), Near);
	// Changing one response departs from the named profile, so the profile name turns to Custom.
	// Setting the name again brings back all its responses.
	Near->SetCollisionResponseToChannel(ECC_Visibility, ECR_Ignore);
	EXPECT_EQ(Trace(), Far);
	EXPECT_EQ(Near->GetCollisionProfileName(), UCollisionProfile::CustomCollisionProfileName);
	Near->SetCollisionProfileName(BlockAll);
	EXPECT_EQ(Trace(), Near);
	// The actor's switch masks the component's collision without altering its settings, so
	// switching it on again is enough to restore them.
	Near->GetOwner()->SetActorEnableCollision(false);
	EXPECT_EQ(Trace(), Far);
	Near->GetOwner()->SetActorEnableCollision(true);
	Near->SetBoxExtent(FVector(100, 100, 100));
	// Doubling X makes the half size 200, so the near face moves from 400 to 300.
	Near->SetWorldScale3D(FVector(2, 1, 1));
	EXPECT_EQ(Trace(), Near);
	EXPECT_NEAR(Hit.Distance, 300, 1e-2);
	Near->UnregisterComponent();
	EXPECT_EQ(Trace(), Far);
	Far->GetOwner()->Destroy();
	// A miss must also clear what the previous hit left in the shared result: the component is
	// null and the time is 1, the full length of the ray.
	EXPECT_EQ(Trace(), nullptr);
	EXPECT_FALSE(Hit.bBlockingHit);
	EXPECT_EQ(Hit.Time, 1.f);
}

TEST(SpaceWorld, ByChannelByTypeAndByProfile)
{
	FSpaceWorld World;
	// The four cubes stand in a row along the query, so the order of the names in a result is the
	// order of distance.
	World.Cube(TEXT("Trigger"), OverlapAll, FVector(500, 0, 0));
	World.Cube(TEXT("Someone"), PawnProfile, FVector(1000, 0, 0));
	World.Cube(TEXT("Wall"), BlockAll, FVector(1500, 0, 0));
	World.Cube(TEXT("Behind"), BlockAll, FVector(2000, 0, 0));
	const FVector Start(0, 0, 0), End(5000, 0, 0);
	using FNames = std::vector<std::string>;
	TArray<FHitResult> Hits;

	// A channel trace lists overlaps up to the first block and ends with that block. The pawn
	// blocks, so the wall and the cube behind it are not reported.
	EXPECT_TRUE(World->LineTraceMultiByChannel(Hits, Start, End, ECC_WorldDynamic));
	EXPECT_EQ(Names(Hits), (FNames{ "Trigger", "Someone!" }));
	EXPECT_TRUE(World->SweepMultiByChannel(
		Hits, Start, End, FQuat::Identity, ECC_GameTraceChannel5, FCollisionShape::MakeSphere(20))); // pawns are no place to build on
	EXPECT_EQ(Names(Hits), (FNames{ "Wall!" }));
	// A query by object type asks what a component is and not how it responds. Each match counts
	// as blocking, even the trigger, and the trace goes on through all four.
	EXPECT_TRUE(World->LineTraceMultiByObjectType(Hits, Start, End, FCollisionObjectQueryParams(FCollisionObjectQueryParams::AllObjects)));
	EXPECT_EQ(Names(Hits), (FNames{ "Trigger!", "Someone!", "Wall!", "Behind!" }));
	EXPECT_TRUE(World->LineTraceMultiByObjectType(Hits, Start, End, FCollisionObjectQueryParams::DefaultObjectQueryParam));
	EXPECT_EQ(Hits.Num(), 4);
	EXPECT_TRUE(World->LineTraceMultiByObjectType(Hits, Start, End, FCollisionObjectQueryParams(ECC_Pawn)));
	EXPECT_EQ(Names(Hits), (FNames{ "Someone!" }));
	EXPECT_TRUE(World->LineTraceMultiByProfile(Hits, Start, End, TEXT("Spectator"))); // only the unmoving world stops them
	EXPECT_EQ(Names(Hits), (FNames{ "Wall!" }));
	// An unknown profile finds nothing, and the results of the previous query are emptied from the
	// array.
	EXPECT_FALSE(World->LineTraceMultiByProfile(Hits, Start, End, TEXT("NoSuchProfile")));
	EXPECT_EQ(Hits.Num(), 0);

	TArray<FOverlapResult> Overlaps;
	// The return value tells whether something blocks, so it is false although the trigger is in
	// the list. Callers that want any contact must look at the array or use the test for any
	// overlap.
	EXPECT_FALSE(World->OverlapMultiByChannel(Overlaps, FVector(500, 0, 0), FQuat::Identity, ECC_WorldDynamic, FCollisionShape::MakeSphere(10)));
	ASSERT_EQ(Overlaps.Num(), 1);
	EXPECT_FALSE(Overlaps[0].bBlockingHit);
	EXPECT_TRUE(World->OverlapAnyTestByChannel(FVector(500, 0, 0), FQuat::Identity, ECC_WorldDynamic, FCollisionShape::MakeSphere(10)));
	EXPECT_FALSE(World->OverlapBlockingTestByChannel(FVector(500, 0, 0), FQuat::Identity, ECC_WorldDynamic, FCollisionShape::MakeSphere(10)));
	EXPECT_TRUE(World->OverlapBlockingTestByChannel(FVector(1500, 0, 0), FQuat::Identity, ECC_WorldDynamic, FCollisionShape::MakeSphere(10)));
}

TEST(SpaceWorld, MovingPawnsAreToldWhatTheyMeet)
{
	FSpaceWorld World;
	World.Cube(TEXT("Zone"), OverlapAll, FVector(500, 0, 0));
	World.Cube(TEXT("Small"), OverlapAll, FVector(2000, 0, 0));
	World.Cube(TEXT("Wall"), BlockAll, FVector(3000, 0, 0));
	AOverlapRecorder* Pawn = World.Spawn<AOverlapRecorder>(TEXT("Pawn"));
	UCapsuleComponent* Capsule = World.Add<UCapsuleComponent>(
		Pawn, TEXT("Capsule"), PawnProfile, FVector(0, 0, 0), [](UCapsuleComponent* C) { C->InitCapsuleSize(40, 90); });
	// The capsule was added first and is the root; the halo is attached to it and moves along. Its
	// radius of 60 reaches past the capsule's 40, so the two can touch different things.
	USphereComponent* Halo = World.Add<USphereComponent>(
		Pawn, TEXT("Halo"), OverlapAll, FVector(0, 0, 0), [](USphereComponent* S) { S->InitSphereRadius(60); });
	Pawn->Watch(Capsule);
	Pawn->Watch(Halo);
	using FEvents = std::vector<std::string>;
	// Hands over the log and empties it, so each comparison covers what happened since the call
	// before.
	const auto Take = [Pawn]
	{
		FEvents Result;
		for (const FString& Event : Pawn->Events)
		{
			Result.push_back(Plain(Event));
		}
		Pawn->Events.Reset();
		return Result;
	};

	// Two components of the pawn come into the zone; the actors meet once.
	Pawn->SetActorLocation(FVector(500, 0, 0));
	// The actor event follows the first component pair, and the second pair adds none because the
	// actors already overlap.
	EXPECT_EQ(Take(), (FEvents{ "+Zone", "actor+Zone_Actor", "+Zone" }));
	EXPECT_TRUE(Pawn->IsOverlappingActor(World.Cube(TEXT("Other"), OverlapAll, FVector(0, 9000, 0))->GetOwner()) == false);
	Pawn->SetActorLocation(FVector(510, 0, 0));
	// Both components stay inside the zone, and an overlap that merely continues is not reported
	// again.
	EXPECT_EQ(Take(), FEvents());
	Capsule->SetGenerateOverlapEvents(false);
	// The halo still touches the zone, so the capsule's end brings no actor event.
	EXPECT_EQ(Take(), (FEvents{ "-Zone" }));
	Capsule->SetGenerateOverlapEvents(true);
	EXPECT_EQ(Take(), (FEvents{ "+Zone" }));
	Pawn->SetActorLocation(FVector(1000, 0, 0));
	// The actor event comes after the last pair has ended, the mirror image of the arrival.
	EXPECT_EQ(Take(), (FEvents{ "-Zone", "-Zone", "actor-Zone_Actor" }));

	// A sweep tells what it passes, stops at the wall and reports the hit. The halo reaches into the wall.
	FHitResult Hit;
	Pawn->SetActorLocation(FVector(4000, 0, 0), true, &Hit);
	// The small zone is both entered and left within the one move. Stopped near 2860, the halo
	// reaches about 2920 and so overlaps the wall, whose face is at 2900.
	EXPECT_EQ(Take(), (FEvents{ "+Small", "actor+Small_Actor", "-Small", "actor-Small_Actor", "+Wall", "actor+Wall_Actor", "hit Wall" }));
	EXPECT_TRUE(Hit.bBlockingHit);
	// The wall's face at 2900 less the capsule radius of 40 gives 2860. The sweep stops slightly
	// short of contact, so the next check demands a smaller value.
	EXPECT_NEAR(Pawn->GetActorLocation().X, 2860, 5);
	EXPECT_LT(Pawn->GetActorLocation().X, 2860);
	Pawn->SetActorLocation(FVector(2000, 0, 0), true, &Hit); // away from the wall he is free
	EXPECT_FALSE(Hit.bBlockingHit);

	// Stuck in one wall he may leave it, and is stopped by the next.
	World.Cube(TEXT("Thin"), BlockAll, FVector(6000, 0, 0));
	World.Cube(TEXT("Next"), BlockAll, FVector(6500, 0, 0));
	Halo->SetCollisionEnabled(ECollisionEnabled::NoCollision);
	// The thin wall ends at 6100 and the capsule at 6120 reaches back to 6080, so it starts 20
	// units deep. The move is not swept, so nothing stops it from being put there.
	Pawn->SetActorLocation(FVector(6120, 0, 0));
	Pawn->SetActorLocation(FVector(7000, 0, 0), true, &Hit);
	// Moving away from the overlap is allowed. The next wall begins at 6400, and less the radius
	// of 40 that leaves 6360.
	EXPECT_NEAR(Pawn->GetActorLocation().X, 6360, 5);
	EXPECT_EQ(Hit.GetComponent()->GetName(), TEXT("Next"));
	Pawn->SetActorLocation(FVector(6120, 0, 0));
	Pawn->SetActorLocation(FVector(5000, 0, 0), true, &Hit); // deeper into it he cannot go
	// The way out is towards greater X, so this move is refused as a whole and the position stays
	// exactly as it was.
	EXPECT_EQ(Pawn->GetActorLocation().X, 6120);
	EXPECT_TRUE(Hit.bStartPenetrating);
	Halo->SetCollisionProfileName(OverlapAll);
	Pawn->SetActorLocation(FVector(2000, 0, 0));

	// A component that comes later finds what is around it, and again after it was away.
	Take();
	// The cube covers Y from 30 to 230, so the capsule's radius of 40 and the halo's 60 both reach
	// it. The pawn does not move: registering the cube is what starts the overlaps.
	World.Cube(TEXT("Late"), OverlapAll, FVector(2000, 130, 0));
	EXPECT_EQ(Take(), (FEvents{ "+Late", "actor+Late_Actor", "+Late" }));
	Capsule->ReregisterComponent();
	// The capsule loses and regains its pairs with both cubes. There are no actor events, since
	// the halo keeps touching both actors all the while.
	EXPECT_EQ(Take(), (FEvents{ "-Small", "-Late", "+Small", "+Late" }));
	FindObject<AActor>(World->PersistentLevel, TEXT("Late_Actor"))->Destroy();

	// What vanishes is left.
	Take();
	FindObject<AActor>(World->PersistentLevel, TEXT("Small_Actor"))->Destroy();
	// Both components are told of the end before the actor is, just as when the pawn walks away.
	EXPECT_EQ(Take(), (FEvents{ "-Small", "-Small", "actor-Small_Actor" }));
}

TEST(SpaceWorld, CapsulesFitOrNot)
{
	FSpaceWorld World;
	World.Cube(TEXT("Floor"), BlockAll, FVector(0, 0, -100));
	UBoxComponent* Ceiling = World.Cube(TEXT("Ceiling"), BlockAll, FVector(0, 0, 300)); // from 200 up
	AActor* Pawn = World.Spawn(TEXT("Pawn"));
	// The pawn stands far off at Y 5000. The questions below concern a place where it might stand,
	// so its own position does not matter to them.
	World.Add<UCapsuleComponent>(Pawn, TEXT("Capsule"), PawnProfile, FVector(0, 5000, 0), [](UCapsuleComponent* C) { C->InitCapsuleSize(40, 90); });

	FVector Push;
	// At height 95 the capsule reaches from 5 to 185, which fits between the floor at 0 and the
	// ceiling at 200.
	EXPECT_FALSE(World->EncroachingBlockingGeometry(Pawn, FVector(0, 0, 95), FRotator::ZeroRotator));
	EXPECT_TRUE(World->EncroachingBlockingGeometry(Pawn, FVector(0, 0, 70), FRotator::ZeroRotator, &Push));
	// At height 70 the lower end is at -20, so the way out is 20 up.
	EXPECT_NEAR(Push.Z, 20, 0.5);
	FVector Place(0, 0, 70);
	// The spot is returned in the place passed in, so the check after it tests the corrected
	// position.
	EXPECT_TRUE(World->FindTeleportSpot(Pawn, Place, FRotator::ZeroRotator));
	EXPECT_FALSE(World->EncroachingBlockingGeometry(Pawn, Place, FRotator::ZeroRotator));
	Ceiling->SetWorldLocation(FVector(0, 0, 250)); // 150 left
	Place = FVector(0, 0, 75);
	// The capsule is 180 high and the gap is 150. Centred at 75 it reaches from -15 to 165 and
	// cuts into both floor and ceiling.
	EXPECT_TRUE(World->EncroachingBlockingGeometry(Pawn, Place, FRotator::ZeroRotator));
}

TEST(SpaceWorld, WhoIsCoveredBesideAWallDoesNotLeaveThroughIt)
{
	FSpaceWorld World;
	// A cube has a half size of 100, so the wanted half size divided by 100 is the scale. The
	// wall, with half sizes of 3000, 50 and 1500, gets a scale of (30, 0.5, 15).
	const auto AddBox = [&World](const TCHAR* Name, const FBox& Box) { World.Cube(Name, BlockAll, Box.GetCenter())->SetWorldScale3D(Box.GetExtent() / 100.0); };
	AddBox(TEXT("Floor"), FBox(FVector(-3000, -3000, -100), FVector(3000, 3000, 0)));
	AddBox(TEXT("Wall"), FBox(FVector(-3000, 0, 0), FVector(3000, 100, 3000)));
	// The roof reaches through the wall. On the near side, a tower leaves no room on it.
	AddBox(TEXT("Roof"), FBox(FVector(-2000, -500, 100), FVector(2000, 400, 200)));
	// The tower stands on the near part of the roof up to 2000, so moving straight up is no way
	// out either.
	AddBox(TEXT("Tower"), FBox(FVector(-2000, -500, 200), FVector(2000, 0, 2000)));
	AActor* Pawn = World.Spawn(TEXT("Pawn"));
	World.Add<UCapsuleComponent>(Pawn, TEXT("Capsule"), PawnProfile, FVector(0, 5000, 0), [](UCapsuleComponent* C) { C->InitCapsuleSize(40, 90); });

	// With a radius of 40 the capsule ends at Y -5 in the first case and at 1 in the second, one
	// unit inside the wall.
	for (const double Y : { -45.0, -39.0 }) // beside the wall, and touching it
	{
		FVector Place(0, Y, 95);
		EXPECT_TRUE(World->FindTeleportSpot(Pawn, Place, FRotator::ZeroRotator));
		// At height 95 the capsule's top is at 185, inside the roof that begins at 100. The
		// accepted way out is past the roof's near edge at -500; a positive Y would mean it had
		// passed through the wall.
		EXPECT_LT(Place.Y, -500.0) << Y;
	}
}

TEST(SpaceWorld, VolumesKnowWhatIsInThem)
{
	FSpaceWorld World;
	APhysicsVolume* Volume = World.Spawn<APhysicsVolume>(TEXT("Water"));
	Volume->SetActorLocation(FVector(1000, 0, 0));
	Volume->SetActorScale3D(FVector(2, 1, 1)); // 400 by 200 by 200
	// The quarter turn lays the long side along Y: the volume now covers X from 900 to 1100 and Y
	// from -200 to 200.
	Volume->SetActorRotation(FRotator(0, 90, 0));
	float Distance;
	EXPECT_TRUE(Volume->EncompassesPoint(FVector(1000, 190, 0)));
	EXPECT_FALSE(Volume->EncompassesPoint(FVector(1190, 0, 0), 0, &Distance));
	// The point at X 1190 lies 90 beyond the side at 1100. A sphere of radius 95 around it reaches
	// the volume, as the next check shows.
	EXPECT_NEAR(Distance, 90, 1e-3);
	EXPECT_TRUE(Volume->EncompassesPoint(FVector(1190, 0, 0), 95));
	UBoxComponent* Boat = World.Cube(TEXT("Boat"), BlockAll, FVector(1000, 0, 0));
	EXPECT_EQ(Boat->GetPhysicsVolume(), Volume);
	Boat->SetWorldLocation(FVector(0, 0, 0));
	// Outside the placed volumes the answer is the world's default volume, not null.
	EXPECT_EQ(Boat->GetPhysicsVolume(), World->GetDefaultPhysicsVolume());

	// Whoever asks for it is told of each change, once.
	AOverlapRecorder* Sailor = World.Spawn<AOverlapRecorder>(TEXT("Sailor"));
	Boat->SetShouldUpdatePhysicsVolume(true);
	Boat->PhysicsVolumeChangedDelegate.AddDynamic(Sailor, &AOverlapRecorder::OnVolume);
	// Of the four moves, the first enters the water and the third leaves it. The second and fourth
	// stay in the same volume, so two events are expected.
	for (const double X : { 1000, 1010, 0, 10 })
	{
		Boat->SetWorldLocation(FVector(X, 0, 0));
	}
	EXPECT_EQ(Sailor->Events, (TArray<FString>{ TEXT("in Water"), TEXT("in DefaultPhysicsVolume") }));
	Boat->SetWorldLocation(FVector(1150, 0, 0));
	// At 1150 the boat's centre is outside the water though its side reaches back to 1050. Without
	// contact physics the centre decides, so nothing changes.
	EXPECT_EQ(Sailor->Events.Num(), 2);
	Volume->bPhysicsOnContact = true; // its side reaches into the water
	// The move by one unit gives the boat an occasion to be judged by the new setting.
	Boat->SetWorldLocation(FVector(1151, 0, 0));
	EXPECT_EQ(Sailor->Events.Num(), 3);
}

TEST(SpaceWorld, ComponentsMayGoWhileTheirActorLosesItsCollision)
{
	FSpaceWorld World;
	AOverlapRecorder* Actor = World.Spawn<AOverlapRecorder>(TEXT("Fading"));
	const auto Extend = [](UBoxComponent* Box) { Box->InitBoxExtent(FVector(100)); };
	UBoxComponent* Trigger = World.Add<UBoxComponent>(Actor, TEXT("Trigger"), OverlapAll, FVector(0, 0, 0), Extend);
	World.Add<UBoxComponent>(Actor, TEXT("Wall"), BlockAll, FVector(1000, 0, 0), Extend);
	World.Add<UBoxComponent>(Actor, TEXT("Roof"), BlockAll, FVector(2000, 0, 0), Extend);
	Actor->Watch(Trigger);
	// The trigger is destroyed from inside its own end event, while the actor is still switching
	// off its components. The wall and the roof were added after it and must still get their turn.
	Actor->InEnd = [](UPrimitiveComponent* Component) { Component->DestroyComponent(); };
	World.Cube(TEXT("Visitor"), OverlapAll, FVector(0, 0, 0));
	// Without this overlap the end event would not fire, and the destruction under test would not
	// take place.
	ASSERT_EQ(Trigger->GetOverlapInfos().Num(), 1);
	Actor->SetActorEnableCollision(false);
	EXPECT_FALSE(IsValid(Trigger));
	// The ray passes through both the wall at 1000 and the roof at 2000, so one missed component
	// would be enough to fail.
	EXPECT_FALSE(World->LineTraceTestByChannel(FVector(500, 0, 0), FVector(5000, 0, 0), ECC_Visibility));
}

TEST(SpaceWorld, LaterAnswersComeWithTheNextFrame)
{
	FSpaceWorld World;
	UBoxComponent* Wall = World.Cube(TEXT("Wall"), BlockAll, FVector(500, 0, 0));
	int32 Calls = 0;
	// The callback captures the test's locals by reference, so it must run before the test
	// returns; the ticks below see to that.
	const FTraceDelegate Delegate = FTraceDelegate::CreateLambda(
		[&](const FTraceHandle&, FTraceDatum& Datum)
		{
			++Calls;
			EXPECT_EQ(Datum.UserData, 7u);
			ASSERT_EQ(Datum.OutHits.Num(), 1);
			EXPECT_EQ(Datum.OutHits[0].GetComponent(), Wall);
		});
	const FTraceHandle Handle = World->AsyncLineTraceByChannel(
		EAsyncTraceType::Single, FVector(0, 0, 0), FVector(1000, 0, 0), ECC_Visibility, FCollisionQueryParams(), FCollisionResponseParams(), &Delegate, 7);
	FTraceDatum Datum;
	EXPECT_EQ(Calls, 0);
	EXPECT_TRUE(World->IsTraceHandleValid(Handle, false));
	// Until the world has ticked, the handle is valid but has no data.
	EXPECT_FALSE(World->QueryTraceData(Handle, Datum));
	// This tick runs the trace and calls the delegate. The result can then be read until the
	// following tick, which makes the handle expire without a second call.
	World->Tick(LEVELTICK_All, 0.1f);
	EXPECT_EQ(Calls, 1);
	EXPECT_TRUE(World->QueryTraceData(Handle, Datum));
	World->Tick(LEVELTICK_All, 0.1f);
	EXPECT_EQ(Calls, 1);
	EXPECT_FALSE(World->IsTraceHandleValid(Handle, false));
}

TEST(SpaceWorld, WorkersMayAskWhileTheGameThreadWaits)
{
	FSpaceWorld World;
	FRandomStream Random(SeedOf(4));
	for (int32 Index = 0; Index < 200; ++Index)
	{
		// The random vectors have unit length, so the cubes are spread over a sphere of radius
		// 3000 and many of them overlap.
		World.Cube(*FString::Printf(TEXT("Cube%d"), Index), BlockAll, Random.VRand() * 3000);
	}
	const auto Ask = [&World](int32 Query)
	{
		// Each query seeds a stream of its own from its number, so its start and end do not depend
		// on which thread runs it or when.
		const FRandomStream Stream(SeedOf(Query));
		const FVector Start = Stream.VRand() * 4000;
		FHitResult Hit;
		World->SweepSingleByChannel(Hit, Start, Stream.VRand() * 4000, FQuat::Identity, ECC_Pawn, FCollisionShape::MakeCapsule(40, 90));
		return std::pair<UPrimitiveComponent*, float>(Hit.GetComponent(), Hit.Time);
	};
	// The results have their full size beforehand. Workers write to separate elements and the
	// vector does not grow, so no lock is needed.
	std::vector<std::pair<UPrimitiveComponent*, float>> Together(2000);
	ParallelFor(2000, [&](int32 Query) { Together[Query] = Ask(Query); });
	for (int32 Query = 0; Query < 2000; ++Query)
	{
		// The same query is asked again on one thread and must give exactly the same component and
		// time. The world must stay unchanged between the two rounds.
		ASSERT_EQ(Together[Query], Ask(Query)) << Query;
	}
}

TEST(SpaceMeshes, BoundsSocketsAndInstances)
{
	FSpaceWorld World;
	UStaticMesh* Mesh = MakeMesh(FVector(100, 50, 50));
	UStaticMeshSocket* Socket = NewObject<UStaticMeshSocket>(Mesh);
	Socket->SocketName = TEXT("Out");
	Socket->RelativeLocation = FVector(100, 0, 0);
	Mesh->AddSocket(Socket);

	UStaticMeshComponent* Component = World.Add<UStaticMeshComponent>(
		World.Spawn(TEXT("Machine")), TEXT("Mesh"), BlockAll, FVector(0, 0, 0), [Mesh](UStaticMeshComponent* C) { C->SetStaticMesh(Mesh); });
	Component->SetWorldLocationAndRotation(FVector(1000, 0, 0), FRotator(0, 90, 0));
	// The quarter turn swaps the half sizes 100 and 50, so the box spans 100 along X and 200 along
	// Y.
	EXPECT_TRUE(Component->Bounds.GetBox().Equals(FBox(FVector(950, -100, -50), FVector(1050, 100, 50))));
	// The socket sits 100 along the mesh's own X, which points along the world's Y after the turn.
	EXPECT_TRUE(Component->GetSocketLocation(TEXT("Out")).Equals(FVector(1000, 100, 0)));
	EXPECT_TRUE(Component->GetSocketTransform(TEXT("Out"), RTS_Component).GetLocation().Equals(FVector(100, 0, 0)));
	// An unknown socket name falls back to the place of the component itself.
	EXPECT_TRUE(Component->GetSocketLocation(TEXT("NoSuchSocket")).Equals(FVector(1000, 0, 0)));

	// Three in a row; a hit tells which one, also after one has gone.
	auto* Trees = World.Add<UHierarchicalInstancedStaticMeshComponent>(
		World.Spawn(TEXT("Forest")), TEXT("Trees"), BlockAll, FVector(0, 2000, 0), [Mesh](auto* C) { C->SetStaticMesh(Mesh); });
	for (int32 Index = 0; Index < 3; ++Index)
	{
		EXPECT_EQ(Trees->AddInstance(FTransform(FVector(Index * 1000, 0, 0))), Index);
	}
	// Looks straight down at X and returns the instance index, or INDEX_NONE when the ray misses
	// the trees.
	const auto ItemAt = [&](double X)
	{
		FHitResult Hit;
		World->LineTraceSingleByChannel(Hit, FVector(X, 2000, 500), FVector(X, 2000, -500), ECC_Visibility);
		return Hit.GetComponent() == Trees ? Hit.Item : INDEX_NONE;
	};
	EXPECT_EQ(ItemAt(2000), 2);
	Trees->RemoveInstance(0);
	EXPECT_EQ(ItemAt(0), INDEX_NONE);
	// The last instance fills the gap: the one at 2000 now has index 0, and the one at 1000 keeps
	// index 1. An index kept from before a removal may therefore mean another instance.
	EXPECT_EQ(ItemAt(2000), 0);
	EXPECT_EQ(ItemAt(1000), 1);
	Trees->SetWorldLocation(FVector(100, 2000, 0));
	// The instance now covers 1000 to 1200. Before the component moved it ended at 1100, so a hit
	// at 1190 shows that the instances moved too.
	EXPECT_EQ(ItemAt(1190), 1);
	EXPECT_TRUE(Trees->Bounds.GetBox().IsInsideOrOn(FVector(2200, 2000, 0)));
	Trees->AddInstance(FTransform(FVector(9000, 0, 0)));
	EXPECT_TRUE(Trees->Bounds.GetBox().IsInsideOrOn(FVector(9100, 2000, 0)));
	EXPECT_EQ(Trees->GetInstancesOverlappingSphere(FVector(1100, 2000, 0), 10), TArray<int32>{ 1 });
}

TEST(SpaceWorld, GroundIsThereFromTheStart)
{
	FSpaceWorld World;
	ALandscape* Land = World.Spawn<ALandscape>(TEXT("Land"));
	FHitResult Hit;
	// Returns the height of the hit, or -1e9 for a miss, a value no hit on this ray can have
	// because it ends at -10000.
	const auto HeightAt = [&](double X, double Y)
	{ return World->LineTraceSingleByObjectType(Hit, FVector(X, Y, 10000), FVector(X, Y, -10000), ECC_WorldStatic) ? Hit.ImpactPoint.Z : -1e9; };
	// A landscape without any data of its own counts as flat ground at height 0, far from the
	// origin as well.
	EXPECT_NEAR(HeightAt(12345, -40000), 0, 1e-6);
	EXPECT_EQ(Hit.GetActor(), Land);
	FKHeightFieldElem Hill;
	Hill.CellSize = 1000;
	Hill.NumX = 3;
	// The nine heights form a grid from 0 to 2000 on both axes, and the fifth value puts the peak
	// at (1000, 1000).
	Hill.Heights = { 0, 0, 0, 0, 500, 0, 0, 0, 0 };
	Land->GetGround()->SetHeightField(Hill);
	EXPECT_NEAR(HeightAt(1000, 1000), 500, 1e-6);
	// The cell is split into triangles along the diagonal from the corner at 0 to the peak at 500,
	// so its middle is at 250. Blending the four corners would give 125.
	EXPECT_NEAR(HeightAt(500, 500), 250, 1e-6);
	// With a height field set, the endless flat ground is gone and nothing lies outside the grid.
	EXPECT_EQ(HeightAt(12345, -40000), -1e9);

	UStaticMesh* Sea = MakeMesh(FVector(1));
	Sea->SetBodySetup(NewObject<UBodySetup>(Sea));
	Sea->GetBodySetup()->AggGeom.PlaneElems.AddDefaulted_GetRef().Center = FVector(0, 0, -300);
	World.Add<UStaticMeshComponent>(
		World.Spawn(TEXT("Sea")), TEXT("SeaMesh"), BlockAll, FVector(0, 0, 0), [Sea](UStaticMeshComponent* C) { C->SetStaticMesh(Sea); });
	// The mesh box is tiny, but its collision is a plane without end. A hit this far out shows
	// that queries are not cut off by the mesh's bounds.
	EXPECT_NEAR(HeightAt(-1e7, 1e7), -300, 1e-6);
}

TEST(SpaceMeshes, AreContent)
{
	FSpaceWorld World;
	UStaticMesh* Mesh = LoadObject<UStaticMesh>(nullptr, TEXT("/SpaceTests/Smelter.Smelter"));
	ASSERT_TRUE(Mesh);
	EXPECT_TRUE(Mesh->GetBounds().BoxExtent.Equals(FVector(200, 100, 250)));
	UStaticMeshComponent* Component = World.Add<UStaticMeshComponent>(
		World.Spawn(TEXT("Smelter")), TEXT("Mesh"), BlockAll, FVector(0, 0, 0), [Mesh](UStaticMeshComponent* C) { C->SetStaticMesh(Mesh); });
	EXPECT_TRUE(Component->GetSocketTransform(TEXT("Input")).GetUnitAxis(EAxis::X).Equals(FVector(-1, 0, 0)));
	EXPECT_EQ(Component->GetAllSocketNames().Num(), 2);
	// A miss returns -1000, the lower end of the ray.
	const auto HeightAt = [&](double X, double Y)
	{
		FHitResult Hit;
		return World->LineTraceSingleByChannel(Hit, FVector(X, Y, 1000), FVector(X, Y, -1000), ECC_Visibility) ? Hit.ImpactPoint.Z : -1000.0;
	};
	EXPECT_NEAR(HeightAt(-150, 50), 200, 1e-3); // the box
	EXPECT_NEAR(HeightAt(-30, 0), 490, 1e-3); // the chimney's round top: 450 + 40
	EXPECT_NEAR(HeightAt(1, 1), 584, 1e-3); // the tip of the hull
	// The mesh is 100 deep to either side, so Y 150 is outside it.
	EXPECT_EQ(HeightAt(-150, 150), -1000);
}

TEST(SpaceMeshes, BonesStandAtRestAndAreHitByName)
{
	FSpaceWorld World;
	USkeletalMesh* Mesh = NewObject<USkeletalMesh>();
	Mesh->Bones.SetNum(3);
	Mesh->Bones[0].Name = TEXT("root");
	Mesh->Bones[1].Name = TEXT("spine");
	Mesh->Bones[1].ParentName = TEXT("root");
	// Poses are relative to the parent. The spine stands 100 up with a quarter turn, so the hand's
	// offset of 50 along X points along Y and puts it at (0, 50, 100).
	Mesh->Bones[1].RefPose = FTransform(FRotator(0, 90, 0), FVector(0, 0, 100));
	Mesh->Bones[2].Name = TEXT("hand");
	Mesh->Bones[2].ParentName = TEXT("spine");
	Mesh->Bones[2].RefPose = FTransform(FVector(50, 0, 0));
	USkeletalMeshSocket* Socket = NewObject<USkeletalMeshSocket>(Mesh);
	Socket->SocketName = TEXT("Tool");
	Socket->BoneName = TEXT("hand");
	Socket->RelativeLocation = FVector(0, 0, 10);
	Mesh->Sockets.Add(Socket);
	Mesh->PhysicsAsset = NewObject<UPhysicsAsset>(Mesh);
	// The spine gets no body, which the search for the closest bone with a body relies on below.
	for (const TCHAR* Bone : { TEXT("root"), TEXT("hand") })
	{
		USkeletalBodySetup* Body = NewObject<USkeletalBodySetup>(Mesh->PhysicsAsset);
		Body->BoneName = Bone;
		Body->AggGeom.SphereElems.AddDefaulted_GetRef().Radius = 10;
		Mesh->PhysicsAsset->SkeletalBodySetups.Add(Body);
	}

	USkeletalMeshComponent* Body = World.Add<USkeletalMeshComponent>(
		World.Spawn(TEXT("Creature")), TEXT("Body"), BlockAll, FVector(1000, 0, 0), [Mesh](USkeletalMeshComponent* C) { C->SetSkeletalMesh(Mesh); });
	EXPECT_TRUE(Body->GetBoneLocation(TEXT("hand")).Equals(FVector(1000, 50, 100)));
	EXPECT_TRUE(Body->GetSocketLocation(TEXT("Tool")).Equals(FVector(1000, 50, 110)));
	// A bone's name is accepted where a socket's name is expected.
	EXPECT_TRUE(Body->GetSocketLocation(TEXT("spine")).Equals(FVector(1000, 0, 100)));
	EXPECT_EQ(Body->FindClosestBone(FVector(1000, 0, 90)), FName(TEXT("spine")));
	// The spine is 20 away and the hand 30, yet the hand is the answer because the last argument
	// asks for bones that have a body.
	EXPECT_EQ(Body->FindClosestBone(FVector(1000, 20, 100), nullptr, 0.f, true), FName(TEXT("hand")));
	EXPECT_TRUE(Body->BoneIsChildOf(TEXT("hand"), TEXT("root")));
	FHitResult Hit;
	EXPECT_TRUE(World->LineTraceSingleByChannel(Hit, FVector(0, 50, 100), FVector(2000, 50, 100), ECC_Visibility));
	// The ray runs through the hand's sphere of radius 10, and the hit names the bone of that
	// body.
	EXPECT_EQ(Hit.BoneName, FName(TEXT("hand")));

	// Something in the hand goes with it.
	UBoxComponent* Tool = World.Add<UBoxComponent>(World.Spawn(TEXT("Tool_Actor")), TEXT("ToolBox"), BlockAll, FVector(0, 0, 0));
	Tool->AttachToComponent(Body, FAttachmentTransformRules::SnapToTargetNotIncludingScale, TEXT("Tool"));
	Body->SetWorldLocation(FVector(0, 0, 0));
	// The tool snapped to the socket 10 above the hand, and follows when the body moves to the
	// origin.
	EXPECT_TRUE(Tool->GetComponentLocation().Equals(FVector(0, 50, 110)));
}

TEST(SpaceMeshes, BentMeshesStandAlongTheirLine)
{
	FSpaceWorld World;
	UStaticMesh* Mesh = MakeMesh(FVector(50, 20, 10));
	USplineMeshComponent* Belt = World.Add<USplineMeshComponent>(World.Spawn(TEXT("Belt")), TEXT("BeltMesh"), BlockAll, FVector(0, 0, 0),
		[Mesh](USplineMeshComponent* C)
		{
			C->SetStaticMesh(Mesh);
			// The arguments are start, start tangent, end and end tangent: the mesh leaves along X
			// and arrives along Y.
			C->SetStartAndEnd(FVector(0, 0, 0), FVector(800, 0, 0), FVector(500, 500, 0), FVector(0, 800, 0));
		});
	for (const float Alpha : { 0.1f, 0.5f, 0.9f })
	{
		const FVector Place = Belt->CalcSliceTransformAtSplineOffset(Alpha).GetLocation();
		FHitResult Hit;
		EXPECT_TRUE(World->LineTraceSingleByChannel(Hit, Place + FVector(0, 0, 100), Place - FVector(0, 0, 100), ECC_Visibility));
		// The line runs through the middle of the mesh, so its upper side is half its height, 10,
		// above the line.
		EXPECT_NEAR(Hit.ImpactPoint.Z, 10, 1e-3);
	}
	// The point lies midway on the straight chord. The curve's own middle is at (350, 150), about
	// 141 away, while the mesh is 20 wide to either side, so a straight box would be caught here.
	EXPECT_FALSE(World->LineTraceTestByChannel(FVector(250, 250, 100), FVector(250, 250, -100), ECC_Visibility));
}

TEST(SpaceInstances, LeaveNoOverlapsBehind)
{
	using FInstances = UInstancedStaticMeshComponent;
	// Four ways for the instances to stop colliding; each must give the same events and leave no
	// overlap behind.
	const TFunction<void(FInstances&)> Ends[] = { [](FInstances& Trees) { Trees.ClearInstances(); },
		[](FInstances& Trees) { Trees.SetCollisionEnabled(ECollisionEnabled::NoCollision); }, [](FInstances& Trees) { Trees.DestroyComponent(); },
		[](FInstances& Trees) { Trees.GetOwner()->Destroy(); } };
	for (const TFunction<void(FInstances&)>& End : Ends)
	{
		FSpaceWorld World;
		UStaticMesh* Mesh = MakeMesh(FVector(50));
		FInstances* Trees = World.Add<FInstances>(
			World.Spawn(TEXT("Forest")), TEXT("Trees"), OverlapAll, FVector(0, 0, 0), [Mesh](FInstances* C) { C->SetStaticMesh(Mesh); });
		Trees->SetGenerateOverlapEvents(true);
		Trees->AddInstances({ FTransform(FVector(0, 0, 0)), FTransform(FVector(200, 0, 0)) }, false);
		AOverlapRecorder* Detector = World.Spawn<AOverlapRecorder>(TEXT("Detector"));
		USphereComponent* Reach = World.Add<USphereComponent>(
			Detector, TEXT("Reach"), OverlapAll, FVector(0, 5000, 0), [](USphereComponent* S) { S->InitSphereRadius(400); });
		Detector->Watch(Reach);
		Reach->SetWorldLocation(FVector(0, 0, 0));
		// The sphere of 400 reaches both instances, and each counts as an overlap of its own
		// although they share one component.
		EXPECT_EQ(Reach->GetOverlapInfos().Num(), 2);
		Detector->Events.Reset();
		End(*Trees);
		EXPECT_EQ(Reach->GetOverlapInfos().Num(), 0) << "case " << &End - Ends;
		// One end is reported per instance, then one for the actor once the last has gone.
		EXPECT_EQ(Detector->Events, (TArray<FString>{ TEXT("-Trees"), TEXT("-Trees"), TEXT("actor-Forest") })) << "case " << &End - Ends;
	}
}

TEST(SpaceInstances, AreMetWhereTheyStand)
{
	FSpaceWorld World;
	UStaticMesh* Mesh = MakeMesh(FVector(50));
	auto* Trees = World.Add<UInstancedStaticMeshComponent>(
		World.Spawn(TEXT("Forest")), TEXT("Trees"), OverlapAll, FVector(0, 0, 0), [Mesh](auto* C) { C->SetStaticMesh(Mesh); });
	Trees->SetGenerateOverlapEvents(true);
	Trees->AddInstance(FTransform(FVector(5000, 0, 0)));
	UBoxComponent* AtTree = World.Cube(TEXT("AtTree"), OverlapAll, FVector(5000, 0, 0));
	UBoxComponent* AtOrigin = World.Cube(TEXT("AtOrigin"), OverlapAll, FVector(0, 0, 0));
	Trees->UpdateOverlaps();
	// The component's origin is at 0 but its tree stands at 5000. Overlaps have to be tested at
	// the instance, so the cube at the origin finds nothing.
	EXPECT_EQ(AtTree->GetOverlapInfos().Num(), 1);
	EXPECT_EQ(AtOrigin->GetOverlapInfos().Num(), 0);
}

TEST(SpaceInstances, HitsResolveToTheOwner)
{
	FSpaceWorld World;
	struct FRecord : FInstanceHandleMetadata
	{
		int32 Number = 0;
	};
	struct FOther : FInstanceHandleMetadata
	{};
	// Asking for the manager does not create one. It appears once the first instances are set.
	EXPECT_EQ(AAbstractInstanceManager::GetInstanceManager(World.World), nullptr);

	UAbstractInstanceDataObject* Data = NewObject<UAbstractInstanceDataObject>();
	Data->Instances.SetNum(2);
	Data->Instances[0].StaticMesh = MakeMesh(FVector(50));
	Data->Instances[1].StaticMesh = Data->Instances[0].StaticMesh;
	// With half sizes of 50 the lower cube covers -50 to 50 and the upper one 150 to 250, leaving
	// a gap between them.
	Data->Instances[1].RelativeTransform = FTransform(FVector(0, 0, 200));
	Data->Instances[1].DefaultPerInstanceCustomData = { 1.f, 2.f };

	AActor* Owners[3];
	TArray<FInstanceHandle*> Handles[3];
	for (int32 Index = 0; Index < 3; ++Index)
	{
		Owners[Index] = World.Spawn(*FString::Printf(TEXT("Building%d"), Index));
		AAbstractInstanceManager::SetInstancedStatic(Owners[Index], FTransform(FVector(Index * 1000, 0, 0)), Data, Handles[Index]);
		ASSERT_EQ(Handles[Index].Num(), 2);
	}
	// Asks for the owner at a spot twice, by overlap and by trace, and expects both to give the
	// same handle. If neither resolves, the handle stays empty and the owner is null.
	const auto OwnerAt = [&](double X, double Z) -> AActor*
	{
		TArray<FOverlapResult> Overlaps;
		World->OverlapMultiByChannel(Overlaps, FVector(X, 0, Z), FQuat::Identity, ECC_WorldStatic, FCollisionShape::MakeSphere(5));
		FInstanceHandle Handle, FromTrace;
		FHitResult Hit;
		World->LineTraceSingleByChannel(Hit, FVector(X, 500, Z), FVector(X, 0, Z), ECC_Visibility);
		EXPECT_EQ(AAbstractInstanceManager::ResolveHit(Hit, FromTrace), Overlaps.Num() > 0 && AAbstractInstanceManager::ResolveOverlap(Overlaps[0], Handle));
		EXPECT_EQ(FromTrace.HandleID, Handle.HandleID);
		return Handle.GetOwner();
	};
	EXPECT_EQ(OwnerAt(0, 0), Owners[0]);
	EXPECT_EQ(OwnerAt(1000, 200), Owners[1]);
	EXPECT_EQ(OwnerAt(1000, 100), nullptr);

	// What is about to be built finds them, and the height of the world counts them.
	for (const TCHAR* Profile : { TEXT("Hologram"), TEXT("Clearance"), TEXT("ClearanceDetector") })
	{
		TArray<FOverlapResult> Overlaps;
		World->OverlapMultiByProfile(Overlaps, FVector(0, 0, 0), FQuat::Identity, Profile, FCollisionShape::MakeBox(FVector(20)));
		// The box of 20 around the origin touches the lower cube but not the upper one, so one
		// overlap is expected.
		EXPECT_EQ(Overlaps.Num(), 1) << Plain(Profile);
	}
	FHitResult Top;
	EXPECT_TRUE(World->SweepSingleByChannel(
		Top, FVector(0, 0, 100000), FVector(0, 0, -100000), FQuat::Identity, ECC_GameTraceChannel9, FCollisionShape::MakeBox(FVector(400, 400, 0.5))));
	// The upper cube's centre at 200 plus its half size of 50 gives 250.
	EXPECT_NEAR(Top.ImpactPoint.Z, 250, 1e-2);

	// One goes: the others keep their handles, their floats and their owners.
	AAbstractInstanceManager::SetCustomPrimitiveDataOnHandles(Handles[2], { 7.f, 8.f, 9.f });
	AAbstractInstanceManager::RemoveInstances(World.World, Handles[0], true);
	// The caller's array is emptied along with the instances, so no handles to removed ones remain
	// in it.
	EXPECT_EQ(Handles[0].Num(), 0);
	EXPECT_EQ(OwnerAt(0, 0), nullptr);
	EXPECT_EQ(OwnerAt(2000, 200), Owners[2]);
	EXPECT_EQ(Handles[2][1]->GetCustomData()[2], 9.f);
	EXPECT_EQ(Handles[1][1]->GetCustomData()[1], 2.f);
	// Three buildings of two instances each make six, and one building has gone.
	EXPECT_EQ(AAbstractInstanceManager::GetInstanceManager(World.World)->GetNumInstances(), 4);

	// A detector hears of each instance, and when one goes.
	AOverlapRecorder* Detector = World.Spawn<AOverlapRecorder>(TEXT("Detector"));
	USphereComponent* Reach = World.Add<USphereComponent>(
		Detector, TEXT("Reach"), OverlapAll, FVector(1000, 5000, 0), [](USphereComponent* S) { S->InitSphereRadius(400); });
	Detector->Watch(Reach);
	Reach->SetWorldLocation(FVector(1000, 0, 0));
	EXPECT_EQ(Reach->GetOverlapInfos().Num(), 2);
	AAbstractInstanceManager::RemoveInstance(World.World, Handles[1][1]);
	// Removing a single instance leaves the caller's array as it was, so the dead handle is
	// dropped here by hand.
	Handles[1].SetNum(1);
	ASSERT_EQ(Reach->GetOverlapInfos().Num(), 1);
	// The remaining overlap must carry the index the handle has now, even if the removal
	// renumbered the instances.
	EXPECT_EQ(Reach->GetOverlapInfos()[0].GetBodyIndex(), Handles[1][0]->InstanceIndex);
	ASSERT_EQ(Detector->Events.Num(), 4); // two came, the actor once, one went
	Detector->Destroy();

	// Another owner takes over; what the maker noted is found again.
	const TSharedPtr<FRecord> Record = MakeShared<FRecord>();
	Record->Number = 12;
	Handles[1][0]->SetInstanceMetadata(Record);
	Handles[1][0]->SetOwner(Owners[0]);
	Handles[1][0]->HideInstance();
	// Hiding is a matter of display: the instance is still hit, and it resolves to the new owner.
	EXPECT_EQ(OwnerAt(1000, 0), Owners[0]);
	EXPECT_EQ(Handles[1][0]->GetInstanceMetadata<FRecord>()->Number, 12);
	// Metadata is looked up by type, so asking for another type gives null instead of a wrong
	// cast.
	EXPECT_EQ(Handles[1][0]->GetInstanceMetadata<FOther>(), nullptr);
	EXPECT_TRUE(Handles[1][0]->GetInstanceTransform().GetLocation().Equals(FVector(1000, 0, 0)));
	Owners[0]->Destroy();
	// The instance goes with the actor that took it over, although another actor was its first
	// owner.
	EXPECT_EQ(OwnerAt(1000, 0), nullptr);
}
