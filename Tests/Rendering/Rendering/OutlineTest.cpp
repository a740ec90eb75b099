/*
 * Checks how actors are outlined: a mesh is drawn into custom depth with a stencil value that
 * stands for the colour, either by itself or through a proxy component owned by the looking
 * character. The tests open a world, choose who looks with LookFrom, and then call
 * UKROutlineComponent directly or reach it through the use and dismantle interfaces. They find
 * proxies by name and count those on the character, which also shows leftovers. The second fixture
 * adds two depots under construction, where the build effect draws the outline for them.
 */
#include "AbstractInstanceInterface.h"
#include "Belts.h"
#include "Buildables/KRBuildableBeam.h"
#include "Character/KRCharacterPlayer.h"
#include "Components/InstancedStaticMeshComponent.h"
#include "Conveyors/KRConveyorChainActor.h"
#include "Engine/StaticMesh.h"
#include "Factory/KRBuildEffectActor.h"
#include "GameFramework/PlayerController.h"
#include "Machines.h"
#include "Materials/MaterialInterface.h"
#include "Pipes.h"
#include "Rendering/KRColoredInstanceMeshProxy.h"
#include "Rendering/KROutlineComponent.h"
#include "SetValue.h"
#include "TestLocker.h"
#include "UObject/GarbageCollection.h"
#include "UObject/UnrealType.h"

class Outlines : public FBuildingFixture
{
protected:
	static AKRCharacterPlayer* GiveCharacter(APlayerController* Controller)
	{
		// A controller that already has the right pawn keeps it, so calling this again does not
		// spawn a second character.
		if (!Cast<AKRCharacterPlayer>(Controller->GetPawn()))
		{
			Controller->Possess(Controller->GetWorld()->SpawnActor<AKRCharacterPlayer>());
		}
		return CastChecked<AKRCharacterPlayer>(Controller->GetPawn());
	}

	/** Makes the first player of a world the one who looks. */
	void LookFrom(UWorld* World)
	{
		// The character is taken from the component's owner, so it must exist in this world before
		// the call. Both fields change together, as NumProxies looks on Character for what Outline
		// creates.
		Outline = UKROutlineComponent::Get(World);
		Character = CastChecked<AKRCharacterPlayer>(Outline->GetOwner());
	}

	/** Opens a game for one local player. */
	FTestWorld& OpenAlone()
	{
		FTestWorld& World = Open(FString(), { NM_Standalone });
		GiveCharacter(World->SpawnActor<APlayerController>());
		LookFrom(World);
		return World;
	}

	/** Lets a client join, and makes it the one who looks. */
	FTestWorld& JoinAndLook(FTestWorld& Server)
	{
		FTestWorld& Client = OpenClient(Server);
		GiveCharacter(Server->GetFirstPlayerController());
		// The character is possessed on the server and needs this time to reach the client, where
		// LookFrom depends on it.
		Advance(1.0);
		LookFrom(Client);
		return Client;
	}

	/** Returns the colour in which a mesh is outlined. */
	static EOutlineColor ColorOf(const UPrimitiveComponent* Mesh)
	{
		// The stencil value may remain after an outline ends, so it counts only while the mesh is
		// visible and drawn into custom depth.
		return Mesh->bRenderCustomDepth && Mesh->IsVisible() ? EOutlineColor(Mesh->CustomDepthStencilValue) : EOutlineColor::OC_NONE;
	}

	UStaticMeshComponent* ProxyOf(const AActor* Actor, const TCHAR* Name) const
	{
		// Gives null both for an actor without an outline and for a name that has no proxy, so a
		// test can use it to show absence.
		const FActorOutlineState* const State = Outline->GetOutlineStateForActor(Actor);
		return State ? State->OutlineProxies.FindRef(Name).Get() : nullptr;
	}

	/** Counts the proxies of all outlines, including any that were left behind. */
	int32 NumProxies() const { return TInlineComponentArray<UStaticMeshComponent*>(Character).Num(); }

	// Owner of the proxy components. Null until LookFrom has run.
	AKRCharacterPlayer* Character = nullptr;
	UKROutlineComponent* Outline = nullptr;
};

TEST_F(Outlines, OnlyTheMachineThatControlsTheCharacterKeepsAnOutlineUntilTheBuildingGoes)
{
	FTestWorld& Server = Open();
	AKRBuildable* const Depot = SpawnBuilding(Server, TEXT("Buildables/Build_Depot"), FVector(1000, 0, 0));
	FTestWorld& Client = JoinAndLook(Server);
	AKRBuildable* const Seen = FindBuildingAt(Client, FVector(1000, 0, 0));
	const FLogLines Log(TEXT("LogGame"));

	IKRUseableInterface::Execute_StartIsLookedAt(Seen, Character, FUseState());
	const UStaticMeshComponent* const Proxy = ProxyOf(Seen, TEXT("MainMesh"));
	ASSERT_NE(Proxy, nullptr);
	EXPECT_EQ(ColorOf(Proxy), EOutlineColor::OC_USABLE);
	EXPECT_EQ(Proxy->GetComponentLocation(), FVector(1000, 0, 0));
	// The proxy may appear in custom depth only. In another pass it would be drawn over the real
	// mesh, cast a second shadow or block movement.
	EXPECT_FALSE(Proxy->bRenderInMainPass || Proxy->bRenderInDepthPass || Proxy->CastShadow || Proxy->IsCollisionEnabled());

	// The building goes on the server, and the client has to clean up its outline when its own
	// copy disappears.
	Depot->Destroy();
	Advance(1.0);
	EXPECT_EQ(Outline->GetOutlineStateColorForActor(Seen), EOutlineColor::OC_NONE);
	EXPECT_EQ(NumProxies(), 0);
	EXPECT_EQ(Log.CountAtLeast(ELogVerbosity::Warning), 0);

	// The same steps on the server's side must create nothing, because the character is controlled
	// by the client.
	LookFrom(Server);
	AKRBuildable* const Other = SpawnBuilding(Server, TEXT("Buildables/Build_Depot"));
	IKRUseableInterface::Execute_StartIsLookedAt(Other, Character, FUseState());
	EXPECT_EQ(Outline->GetOutlineStateForActor(Other), nullptr);
	EXPECT_EQ(NumProxies(), 0);
}

TEST_F(Outlines, TheLastCallerSetsTheColourAndOneHideEndsIt)
{
	AKRBuildable* const House = SpawnBuilding(OpenAlone(), TEXT("Buildables/Build_Stilthouse"));
	const UStaticMeshComponent* const Cabin = FindComponent<UStaticMeshComponent>(House, TEXT("Cabin"));
	// Outlining comes first, because a named proxy can be added only to an actor that has an
	// outline.
	Outline->ShowOutline(House, EOutlineColor::OC_USABLE, true, false);
	const UStaticMeshComponent* const Proxy = Outline->FindOrAddOutlineProxy(House, TEXT("Extra"));

	// After the first call, each one changes either the colour or the mode but not both, so a
	// failure points to one of them.
	const struct
	{
		EOutlineColor Color;
		bool bOnlyProxies;
	} Calls[] = { { EOutlineColor::OC_USABLE, false }, { EOutlineColor::OC_DISMANTLE, false }, { EOutlineColor::OC_DISMANTLE, true },
		{ EOutlineColor::OC_RED, true }, { EOutlineColor::OC_RED, false } };
	for (const auto& Call : Calls)
	{
		Outline->ShowOutline(House, Call.Color, true, Call.bOnlyProxies);
		EXPECT_EQ(ColorOf(Proxy), Call.Color);
		EXPECT_EQ(ColorOf(Cabin), Call.bOnlyProxies ? EOutlineColor::OC_NONE : Call.Color);
		// The cabin is outlined by itself and needs no proxy, which leaves Extra as the only one.
		EXPECT_EQ(NumProxies(), 1);
	}

	// The colour OC_NONE acts as a hide. One such call undoes the six before it, so calls are not
	// counted.
	Outline->ShowOutline(House, EOutlineColor::OC_NONE, true, false);
	EXPECT_EQ(Outline->GetOutlineStateForActor(House), nullptr);
	// Reads the flag itself, as ColorOf would also report no outline for a mesh that is merely
	// invisible. The destruction callback has to be unbound as well.
	EXPECT_FALSE(Cabin->bRenderCustomDepth || House->OnDestroyed.IsBound());
	EXPECT_EQ(NumProxies(), 0);
}

TEST_F(Outlines, AMeshIsOutlinedItselfThroughAProxyOrNotAtAll)
{
	FTestWorld& World = OpenAlone();
	// A mesh that can be instanced gets a proxy, but only if default proxies are wanted. One that
	// blocks instancing is outlined itself. The OutlineIgnore tag overrules both.
	const struct
	{
		bool bIgnored, bBlocksInstancing, bDefaultProxies;
		bool bHasProxy, bOutlinedItself;
	} Cases[] = { { false, false, true, true, false }, { false, false, false, false, false }, { false, true, true, false, true },
		{ true, false, true, false, false }, { true, true, true, false, false } };
	for (const auto& Case : Cases)
	{
		// A new depot for each case keeps tags and outlines of the previous one out of the result.
		AKRBuildable* const Depot = SpawnBuilding(World, TEXT("Buildables/Build_Depot"));
		UKRColoredInstanceMeshProxy* const Mesh = Depot->FindComponentByClass<UKRColoredInstanceMeshProxy>();
		Mesh->mBlockInstancing = Case.bBlocksInstancing;
		Mesh->ComponentTags.Add(Case.bIgnored ? TEXT("OutlineIgnore") : TEXT("Other"));
		Outline->ShowOutline(Depot, EOutlineColor::OC_RED, Case.bDefaultProxies, false);
		EXPECT_EQ(ProxyOf(Depot, TEXT("MainMesh")) != nullptr, Case.bHasProxy);
		EXPECT_EQ(bool(Mesh->bRenderCustomDepth), Case.bOutlinedItself);
	}
}

TEST_F(Outlines, GlassIsOutlinedWithItsDepthMaterial)
{
	AKRBuildable* const Window = SpawnBuilding(OpenAlone(), TEXT("/Tests/Rendering/Build_Window"));
	Outline->ShowOutline(Window, EOutlineColor::OC_USABLE, true, false);
	UMaterialInterface* const Depth = LoadObject<UMaterialInterface>(nullptr, TEXT("/Game/Rendering/Materials.Mat_GlassDepth"));
	// The proxy must use the depth material in both slots instead of copying the materials of the
	// window.
	EXPECT_EQ(ProxyOf(Window, TEXT("Pane"))->GetMaterials(), TArray<UMaterialInterface*>({ Depth, Depth }));
}

TEST_F(Outlines, ThePiecesOfABeltOrAPipeShareOneProxyThatIsCollectedAfterwards)
{
	FTestWorld& World = OpenAlone();
	// The proxy's name is built from the mesh of the pieces, which is why the belt and the pipe
	// expect different ones.
	const TPair<AKRBuildable*, FName> Cases[] = {
		{ SpawnBeltRun(World, SlowBelt, FVector(500, 700, 0), { 1000.f })[0], TEXT("Spline Proxy: SM_Belt") },
		{ SpawnPipe(World, FVector(0, 3000, 0), FVector(0, 4000, 300)), TEXT("Spline Proxy: SM_Pipe") },
	};
	for (const auto& [Building, Name] : Cases)
	{
		Outline->ShowOutline(Building, EOutlineColor::OC_DISMANTLE, true, false);
		// A weak pointer does not keep the proxy alive, so the test can see below whether anything
		// else still does.
		const TWeakObjectPtr<UInstancedStaticMeshComponent> Proxy = Outline->GetOutlineStateForActor(Building)->InstancedOutlineProxies.FindRef(Name).Get();
		const TArray<FInstanceData> Pieces = IAbstractInstanceInterface::Execute_GetActorLightweightInstanceData(Building);
		// With a single piece the test could not show that several share one proxy.
		ASSERT_TRUE(Proxy.IsValid() && Pieces.Num() > 1);
		ASSERT_EQ(Proxy->GetInstanceCount(), Pieces.Num());
		EXPECT_EQ(NumProxies(), 1);
		EXPECT_EQ(ColorOf(Proxy.Get()), EOutlineColor::OC_DISMANTLE);
		for (int32 Index = 0; Index < Pieces.Num(); ++Index)
		{
			FTransform Transform;
			Proxy->GetInstanceTransform(Index, Transform, true);
			// The pieces are stored relative to the building, while the proxy is asked for world
			// space, so the expected place goes through the actor's transform.
			EXPECT_TRUE(Transform.GetLocation().Equals(Building->GetActorTransform().TransformPosition(Pieces[Index].RelativeTransform.GetLocation())));
			const TArray<float>& Bend = Pieces[Index].DefaultPerInstanceCustomData;
			// The proxy may hold more floats per instance than a piece supplies. Its own count is
			// therefore the stride, and only the first Bend.Num() floats are compared.
			EXPECT_EQ(TArray<float>(&Proxy->PerInstanceSMCustomData[Index * Proxy->NumCustomDataFloats], Bend.Num()), Bend);
		}

		Outline->HideOutline(Building);
		// Hiding takes effect at once, but the object itself goes only with the next garbage
		// collection.
		EXPECT_FALSE(Proxy->IsVisible() || Proxy->bRenderCustomDepth);
		CollectGarbage(RF_NoFlags);
		EXPECT_FALSE(Proxy.IsValid());
	}
}

TEST_F(Outlines, LightweightInstancesGetAProxyEachAndABeamStretchesIts)
{
	FTestWorld& World = OpenAlone();
	UAbstractInstanceDataObject* const Data = NewObject<UAbstractInstanceDataObject>();
	// Entry 0 keeps no mesh and gets no proxy. The proxies are numbered without it, so entry 2
	// becomes Instance [1].
	Data->Instances.SetNum(3);
	for (const int32 Index : { 1, 2 })
	{
		Data->Instances[Index].StaticMesh = LoadObject<UStaticMesh>(nullptr, TEXT("/Game/Buildables/SM_Beam.SM_Beam"));
		Data->Instances[Index].RelativeTransform = FTransform(FQuat::Identity, FVector(100 * Index, 0, 0), FVector(5));
	}
	Data->Instances[2].DefaultPerInstanceCustomData = { 7.f, 8.f };
	AKRBuildableBeam* const Beam = SpawnBuilding<AKRBuildableBeam>(
		World, LoadContentClass(TEXT("Buildables/Build_Beam")), FTransform(FRotator(0, 90, 0), FVector(1000, 0, 0)));
	SetValue(Beam, TEXT("mInstanceDataCDO"), Data);
	Beam->SetLength(1000.f);

	const FLogLines Log(TEXT("LogGame"));
	Outline->ShowOutline(Beam, EOutlineColor::OC_USABLE, true, false);
	const UStaticMeshComponent* const Second = ProxyOf(Beam, TEXT("Instance [1]: SM_Beam"));
	ASSERT_TRUE(ProxyOf(Beam, TEXT("Instance [0]: SM_Beam")) && Second);
	// The beam is turned by 90 degrees, so the offset (200, 0, 0) of entry 2 becomes (0, 200, 0),
	// and the beam's place adds 1000 to X.
	EXPECT_TRUE(Second->GetComponentLocation().Equals(FVector(1000, 200, 0)));
	// The scale of 5 from the data does not survive: the beam's length sets Z, and the other two
	// axes are 1.
	EXPECT_TRUE(Second->GetComponentScale().Equals(FVector(1, 1, 2.5)));
	EXPECT_EQ(ColorOf(Second), EOutlineColor::OC_USABLE);
	EXPECT_EQ(Second->CustomPrimitiveData, TArray<float>({ 7.f, 8.f }));
	EXPECT_EQ(Log.Count(TEXT("invalid index. (Index: 2, Num: 2)")), 1);
	EXPECT_EQ(Log.CountAtLeast(ELogVerbosity::Warning), 1);
}

TEST_F(Outlines, NamedProxiesExistOnlyForAnOutlinedActorAndAreReplacedWhenTheyDie)
{
	AActor* const Actor = OpenAlone()->SpawnActor<AActor>();
	const FName Name(TEXT("Leaf"));
	// Without a ShowOutline call there is no state that could own the proxy, so both kinds return
	// null.
	EXPECT_EQ(Outline->FindOrAddOutlineProxy(Actor, Name), nullptr);
	EXPECT_EQ(Outline->FindOrAddInstancedOutlineProxy(Actor, Name), nullptr);

	Outline->ShowOutline(Actor, EOutlineColor::OC_USABLE, false, true);
	UStaticMeshComponent* const First = Outline->FindOrAddOutlineProxy(Actor, Name);
	EXPECT_EQ(Outline->FindOrAddOutlineProxy(Actor, Name), First);
	// The state still knows the destroyed proxy by name. Recolouring must cope with that, and the
	// next request must make a new one.
	First->DestroyComponent();
	Outline->ShowOutline(Actor, EOutlineColor::OC_RED, false, true);
	EXPECT_NE(Outline->FindOrAddOutlineProxy(Actor, Name), First);
	// An instanced proxy may have the same name as a plain one, and it takes the current colour
	// although it is created after ShowOutline.
	EXPECT_EQ(ColorOf(Outline->FindOrAddInstancedOutlineProxy(Actor, Name)), EOutlineColor::OC_RED);
	// Instanced components derive from static mesh components, so the count includes both kinds.
	EXPECT_EQ(NumProxies(), 2);

	Outline->RemoveOutlineProxy(Actor, Name);
	EXPECT_EQ(NumProxies(), 1);
	Outline->RemoveInstancedOutlineProxy(Actor, Name);
	EXPECT_EQ(NumProxies(), 0);
}

TEST_F(Outlines, OnlyAnInvalidActorIsAnError)
{
	AActor* const Actor = OpenAlone()->SpawnActor<AActor>();
	const FLogLines Log(TEXT("LogGame"));
	// Hiding a valid actor that was never outlined is allowed and must stay silent.
	Outline->HideOutline(Actor);
	EXPECT_EQ(Log.CountAtLeast(ELogVerbosity::Warning), 0);

	Actor->Destroy();
	// The list holds a destroyed actor and a null one, so each message is expected twice. The cast
	// gives both elements one type, which the braced list needs.
	for (AActor* const Invalid : { Actor, static_cast<AActor*>(nullptr) })
	{
		Outline->ShowOutline(Invalid, EOutlineColor::OC_USABLE, true, false);
		EXPECT_EQ(Outline->GetOutlineStateColorForActor(Invalid), EOutlineColor::OC_NONE);
		Outline->HideOutline(Invalid);
	}
	EXPECT_EQ(Log.Count(TEXT("Trying to show outline for invalid actor.")), 2);
	EXPECT_EQ(Log.Count(TEXT("Trying to hide outline for invalid actor.")), 2);
}

TEST_F(Outlines, ABuildingThatIsMarkedForDismantlingMayGoDuringItsBuildEffect)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = JoinAndLook(Server);
	for (const TCHAR* Package : { TEXT("Buildables/Build_Depot"), TEXT("Buildables/Build_Outhouse") })
	{
		AKRBuildable* const Built = SpawnBuilding(
			Server, Package, FVector(1000, 0, 0), [&Server](AKRBuildable& New) { New.PlayBuildEffects(AKRBuildableSubsystem::Get(Server.Get())); });
		Advance(0.5);
		AKRBuildable* const Seen = FindBuildableAt(Client, FVector(1000, 0, 0));
		// If the effect were already over, destroying the building would no longer test the case.
		ASSERT_TRUE(Seen && Seen->IsPlayingBuildEffect());
		IKRDismantleInterface::Execute_StartIsLookedAtForDismantle(Seen, Character);

		// Capturing starts after the outline is in place, so only the destruction during the
		// effect can add warnings.
		const FLogLines Log(TEXT("LogGame"));
		Built->Destroy();
		Advance(0.5);
		// The package is printed because both buildings run through the same check.
		EXPECT_EQ(Log.CountAtLeast(ELogVerbosity::Warning), 0) << TCHAR_TO_UTF8(Package);
	}
}

TEST_F(Outlines, TheItemThatThePlayerLooksAtOnABeltIsOutlinedWhereItLies)
{
	FTestWorld& World = OpenAlone();
	UClass* const Plate = LoadContentClass(TEXT("Items/Desc_TinPlate"));
	AKRBuildableStorage* const Storage = SpawnStorage(World, FVector::ZeroVector, Plate, 1);
	UKRFactoryConnectionComponent* const Output = FindComponent<UKRFactoryConnectionComponent>(Storage, TEXT("Output0"));
	AKRBuildableConveyorBelt* const Belt = SpawnBeltRun(World, FastBelt, Output->GetComponentLocation(), { 1000.f }, Output)[0];
	// Gives the only plate time to leave the storage and travel to the open end of the belt, where
	// it stops.
	Advance(5.0);

	FUseState State;
	const FVector End = Output->GetComponentLocation() + FVector(1000, 0, 0);
	// Fills State with what the character looks at, and OnUse below needs that same State.
	IKRUseableInterface::Execute_UpdateUseState(Belt, Character, End, nullptr, State);
	const UStaticMeshComponent* const Proxy = ProxyOf(Belt, TEXT("ConveyorItem"));
	ASSERT_NE(Proxy, nullptr);
	EXPECT_EQ(ColorOf(Proxy), EOutlineColor::OC_USABLE);
	EXPECT_EQ(Proxy->GetStaticMesh(), UKRItemDescriptor::GetItemMesh(Plate));
	// The plate stops a little before the end of the belt, so its distance is only limited.
	EXPECT_LT(FVector::Dist(Proxy->GetComponentLocation(), End), 130.0);
	EXPECT_EQ(NumProxies(), 1);

	IKRUseableInterface::Execute_OnUse(Belt, Character, State);
	Advance(0.2);
	// The use took the plate from the belt. The outline goes when the use state is updated again
	// and finds no item there.
	IKRUseableInterface::Execute_UpdateUseState(Belt, Character, End, nullptr, State);
	EXPECT_EQ(NumProxies(), 0);
}

TEST_F(Outlines, ALockerOutlinesTheMeshThatIsLookedAt)
{
	FTestWorld& World = OpenAlone();
	ATestLocker* const Locker = SpawnBuilding<ATestLocker>(World);
	// The door belongs to another building 300 units away, so the checks below pass only if the
	// locker outlines the component in the use state and not a mesh of its own.
	UStaticMeshComponent* const Door =
		SpawnBuilding(World, TEXT("/Tests/Rendering/Build_Window"), FVector(0, 300, 0))->FindComponentByClass<UStaticMeshComponent>();
	FUseState State;
	State.UseComponent = Door;
	IKRUseableInterface::Execute_StartIsLookedAt(Locker, Character, State);
	const UStaticMeshComponent* const Proxy = ProxyOf(Locker, TEXT("Locker"));
	ASSERT_NE(Proxy, nullptr);
	EXPECT_EQ(Proxy->GetStaticMesh(), Door->GetStaticMesh());
	EXPECT_EQ(Proxy->GetComponentLocation(), FVector(0, 300, 0));
}

/** A client watches two depots that share one build effect, and marks both for dismantling. */
class OutlinesDuringBuildEffect : public Outlines
{
protected:
	void SetUp() override
	{
		FTestWorld& Server = Open();
		FTestWorld& Client = JoinAndLook(Server);
		// Both depots are spawned with no time passing in between, so that they join the same
		// build effect.
		for (const int32 Index : { 0, 1 })
		{
			Built[Index] = SpawnBuilding(Server, TEXT("Buildables/Build_Depot"), FVector(1000 * Index, 0, 0),
				[&Server](AKRBuildable& Depot) { Depot.PlayBuildEffects(AKRBuildableSubsystem::Get(Server.Get())); });
		}
		Advance(0.5);
		for (const int32 Index : { 0, 1 })
		{
			Seen[Index] = FindBuildingAt(Client, FVector(1000 * Index, 0, 0));
			// A fatal failure in SetUp keeps the test body from running, so the tests can use Seen
			// and Effect without checking them.
			ASSERT_TRUE(Seen[Index] && Seen[Index]->IsPlayingBuildEffect());
			IKRDismantleInterface::Execute_StartIsLookedAtForDismantle(Seen[Index], Character);
		}
		Effect = Seen[0]->GetBuildEffectActor();
		// The tests depend on the shared effect, so it is confirmed here.
		ASSERT_EQ(Seen[1]->GetBuildEffectActor(), Effect);
	}

	bool DoesEffectShowDismantleOutline() const
	{
		// One mesh in the dismantle colour is enough, whichever depot caused it.
		return TInlineComponentArray<UMeshComponent*>(Effect).ContainsByPredicate(
			[](const UMeshComponent* Mesh) { return ColorOf(Mesh) == EOutlineColor::OC_DISMANTLE; });
	}

	// Needs an outlined building, since ProxyOf returns null otherwise. OC_NONE here means that
	// the proxy exists but does not show.
	EOutlineColor OwnColor(int32 Index) const { return ColorOf(ProxyOf(Seen[Index], TEXT("MainMesh"))); }

	// The server's depots, which the tests destroy or dismantle. The same index in Seen is the
	// client's copy, which is the one outlined.
	AKRBuildable* Built[2] = {};
	AKRBuildable* Seen[2] = {};
	AKRBuildEffectActor* Effect = nullptr;
};

TEST_F(OutlinesDuringBuildEffect, TheEffectDrawsTheOutlineUntilItEndsAndTheBuildingUntilItIsDestroyed)
{
	const FLogLines Log(TEXT("LogGame"));
	EXPECT_TRUE(DoesEffectShowDismantleOutline());
	// While the effect draws the outline, the building's own proxy stays dark, or both would be
	// drawn at once.
	EXPECT_EQ(OwnColor(0), EOutlineColor::OC_NONE);

	// Letting go of one building must not take the outline from the other.
	IKRDismantleInterface::Execute_StopIsLookedAtForDismantle(Seen[1], Character);
	EXPECT_TRUE(DoesEffectShowDismantleOutline());
	// The end of the effect is awaited instead of assumed, for ten seconds at most.
	ASSERT_TRUE(AdvanceUntil([this] { return !Seen[0]->IsPlayingBuildEffect(); }, 10.0));
	// The building was marked before the effect ended, so its own proxy must take over without
	// another call.
	EXPECT_EQ(OwnColor(0), EOutlineColor::OC_DISMANTLE);

	IKRDismantleInterface::Execute_Dismantle(Built[0]);
	Advance(2.0);
	EXPECT_EQ(NumProxies(), 0);
	EXPECT_EQ(Log.CountAtLeast(ELogVerbosity::Warning), 0);
}

TEST_F(OutlinesDuringBuildEffect, TheEffectLeavesDismantleModeWithItsLastMarkedBuilding)
{
	// The other depot is still marked, so the effect has to keep its outline.
	Built[0]->Destroy();
	Advance(0.2);
	EXPECT_TRUE(DoesEffectShowDismantleOutline());

	// Changing the colour unmarks the last depot. The effect drops its outline, and the depot's
	// own proxy shows the new colour.
	Outline->ShowOutline(Seen[1], EOutlineColor::OC_USABLE, true, false);
	EXPECT_FALSE(DoesEffectShowDismantleOutline());
	EXPECT_EQ(OwnColor(1), EOutlineColor::OC_USABLE);
	// The destroyed depot must have taken its proxy with it, which leaves the one of the second
	// depot.
	EXPECT_EQ(NumProxies(), 1);
}
