/*
 * Checks how a hologram held by a client is written to a construct message and rebuilt by the
 * server's gun. Most tests hold and aim with ClientGun, alter the hologram or the message, and
 * hand the result directly to Receive on the server, which lives in the same process. A return
 * value of false means that the message was refused as a whole, while a message that was read but
 * cannot be built shows its reasons on the server's hologram. The remaining tests cover real
 * requests over the network, pending copies and outlines on the client.
 */
#include "Buildables/KRFactoryLegsComponent.h"
#include "FindActor.h"
#include "CompositeFixture.h"
#include "Lightweights.h"
#include "Net/NetSocket.h"
#include "Net/UnrealNetwork.h"
#include "Ports.h"
#include "Rendering/KROutlineComponent.h"
#include "Resources/KRResourceNode.h"
#include "SeedOf.h"

#include <limits>

void ACompositeHologram::GetLifetimeReplicatedProps(TArray<FLifetimeProperty>& OutLifetimeProps) const
{
	Super::GetLifetimeReplicatedProps(OutLifetimeProps);
	DOREPLIFETIME(ACompositeHologram, Copies);
}

AKRHologram* ACompositeHologram::AddPart(FName Name, const TCHAR* Recipe)
{
	AKRHologram* const Part = SpawnChildHologramFromRecipe(this, Name, LoadContentClass(Recipe), GetOwner(), GetActorLocation() + FVector(0, 1000, 0));
	// Just the name Annex changes the member; a Spare leaves it as it was. Get makes both branches
	// plain pointers.
	Annex = Name == TEXT("Annex") ? Part : Annex.Get();
	return Part;
}

// Returns null for names other than these two, which makes the reader refuse the child.
// ACompositeHologram derives from the allowed class, so composites can be nested.
TSubclassOf<AKRHologram> ACompositeHologram::GetAllowedChildClass(FName ChildName) const
{
	return ChildName == TEXT("Annex") || ChildName == TEXT("Spare") ? AKRFactoryHologram::StaticClass() : nullptr;
}

void ACompositeHologram::LimitConstructMessageValues()
{
	Super::LimitConstructMessageValues();
	// Brings a count from the message into 1 to MaxCopies: 1000000 becomes 5, and 0 becomes 1.
	Copies = FMath::Clamp(Copies, 1, MaxCopies);
}

bool ACompositeHologram::TakeUpgradeTargetFromMessage(AActor* Target)
{
	UpgradeTarget = Cast<AKRBuildable>(Target);
	// The cast gives null for an actor that is not a buildable, so the comparison fails and the
	// target is refused. A null target compares equal and is accepted as no target.
	return UpgradeTarget == Target;
}

namespace
{
	class Messages : public FCompositeFixture
	{
	public:
		Messages()
		{
			Equip(Server->GetFirstPlayerController());
			// The client's gun arrives by replication, and its instigator and owner may follow
			// later. The tests use all three, so the wait ends when all are there. The assignment
			// inside the condition is intended.
			AdvanceUntil([&] { return (ClientGun = FindActor<ATestBuildGun>(Client)) && ClientGun->GetInstigator() && ClientGun->GetOwner(); }, 5);
		}
		// The line conditions are set through a static call and not on this fixture, so they are
		// put back to the defaults for the tests that follow.
		~Messages() override { NetSockets::SetLocalConditions(FNetLineConditions()); }

		/** Gives the client a composite hologram that stands on the site. */
		ACompositeHologram* HoldComposite()
		{
			// The defaults have to change before Hold creates the hologram. Otherwise it would be
			// of the usual class and the cast below would fail.
			UseCompositeSmelter();
			AKRHologram* const Hologram = ClientGun->Hold(SmelterRecipe);
			ClientGun->AimAt(Site);
			return CastChecked<ACompositeHologram>(Hologram);
		}

		/** Gives it a child and a value in each of its own marked properties. */
		ACompositeHologram* HoldFullComposite()
		{
			ACompositeHologram* const Hologram = HoldComposite();
			Hologram->Copies = 2;
			Hologram->Ends[0] = GetOutput(Hologram);
			// This end is a port of the child, so the reader can find it only once it has the
			// child itself.
			Hologram->Ends[1] = GetInput(Hologram->AddPart(TEXT("Annex"), RollerRecipe));
			Hologram->Points = { FSplinePointData(FVector(1, 2, 3), FVector(4, 5, 6)) };
			Hologram->Top = FTransform(FRotator(0, 90, 0), FVector(0, 0, 400));
			Hologram->Resource = FindActor<AKRResourceNode>(Client, TEXT("TinNode_Pure"));
			return Hologram;
		}

		// Skips the network: the message passes from one gun to the other as a value. Received
		// needs a composite on the server's gun, so it does not suit tests that send another
		// recipe.
		bool Send() { return Gun->Receive(ClientGun->MakeMessage()); }
		ACompositeHologram* Received() const { return CastChecked<ACompositeHologram>(Gun->GetHologram()); }

		FTestWorld& Client = OpenClient(Server);
		ATestBuildGun* ClientGun = nullptr;
	};

	// Counts children as well as their parents, and hidden holograms too, so the expected numbers
	// depend on the whole tree.
	int32 CountHolograms(UWorld* World)
	{
		int32 Num = 0;
		for (TActorIterator<AKRHologram> It(World); It; ++It)
		{
			++Num;
		}
		return Num;
	}
}

TEST_F(Messages, AMachineIsBuiltOverASlowAndLossyLine)
{
	FTestWorld& Watcher = OpenClient(Server);
	// The seed makes the losses and the jitter repeatable.
	NetSockets::SetLocalConditions({ .Delay = 0.2, .Jitter = 0.05, .Loss = 0.15, .Seed = SeedOf(1) });
	BuildLightweight(Server, TEXT("Slab"), Site + FVector(0, 0, 50));
	Gun->Hold(SmelterRecipe);
	Gun->AimAt(Site + FVector(3000, 0, 0));
	ASSERT_TRUE(AdvanceUntil([&] { return FindLightweights(Client, ArchitectureClass(TEXT("Slab"))).Num() > 0 && CountHolograms(Watcher) == 1; }, 20));
	Advance(2);
	EXPECT_EQ(CountHolograms(Client), 0) << "The builder does not receive the server's hologram.";
	EXPECT_TRUE(IsNear(FindActor<AKRHologram>(Watcher)->GetActorLocation(), Site + FVector(3000, 0, 0)));

	LightweightsOf(Client).AddInstanceConverterInstigator(0, nullptr, FTransform(Site)); // Keeps the temporary that the hologram snaps to.
	AKRHologram* const Aimed = ClientGun->Hold(SmelterRecipe);
	Aimed->SetScrollRotateValue(90);
	ClientGun->AimAt(Site + FVector(110, 0, 100));
	const FNetConstructionID Id = ClientGun->RequestBuild();
	// The hologram in hand and the pending copy that stands in until the server answers.
	EXPECT_EQ(CountHolograms(Client), 2);

	// The aim was at 110, but the snapped hologram stands at 100, and that is where the machine
	// must appear.
	const FVector Place = Site + FVector(100, 0, 100);
	ASSERT_TRUE(AdvanceUntil([&] { return FindBuildingAt(Watcher, Place) && FindBuildingAt(Client, Place); }, 20));
	// The pending copy is gone once the real machine has arrived, and the hologram in hand
	// remains.
	EXPECT_EQ(CountHolograms(Client), 1);
	for (UWorld* World : { Server.Get(), Watcher.Get() })
	{
		const AKRBuildable* const Machine = FindBuildingAt(World, Place);
		EXPECT_TRUE(Machine->GetActorTransform().Equals(Aimed->GetActorTransform(), 0.01));
		// The client's half of the id comes back unchanged, so the client can match the machine to
		// its request. The server fills in the other half.
		EXPECT_EQ(Machine->GetNetConstructionID().Client_ID, Id.Client_ID);
		EXPECT_EQ(Machine->GetNetConstructionID().Server_ID, 1);
	}

	// The client's hologram has not moved, so the server finds the new machine in the way.
	ClientGun->RequestBuild();
	// A refusal also has to remove the pending copy, or the count would stay at 2.
	EXPECT_TRUE(AdvanceUntil([&] { return CountHolograms(Client) == 1; }, 20));
	EXPECT_EQ(ReasonsOf(Gun->GetHologram()), TEXT("IdenticalOverlappingBuildable"));
	const AKRBuildable* const Snapped = CastChecked<AKRBuildableHologram>(Gun->GetHologram())->GetSnappedBuilding();
	EXPECT_TRUE(Snapped && Snapped->GetWorld() == Server.Get() && Snapped->GetIsLightweightTemporary());
}

/** A null class is also what a client reads whose content lacks the class. */
TEST_F(Messages, AClientDoesNotShowAHologramWhoseClassItLacks)
{
	FTestWorld& Watcher = OpenClient(Server);
	const FLogLines Log;
	Gun->Hold(SmelterRecipe)->SetBuildClass(nullptr);
	EXPECT_TRUE(AdvanceUntil([&] { return Log.Count(TEXT("lacks its building")) > 0; }));
	EXPECT_EQ(CountHolograms(Watcher), 0);
}

TEST_F(Messages, APendingCopyShowsWhatWasSentUntilItTimesOut)
{
	ACompositeHologram* const Sent = HoldFullComposite();
	// A disabled child must not show up in the copy, which is why the copy is expected to have one
	// child and not two. The error state set next must not carry over either.
	Sent->AddPart(TEXT("Spare"), RollerRecipe)->SetDisabled(true);
	Sent->SetPlacementMaterialState(EHologramMaterialState::HMS_ERROR);

	// No request is sent, so no answer comes.
	AKRBuildableSubsystem* const Subsystem = AKRBuildableSubsystem::Get(Client.Get());
	Subsystem->SpawnPendingConstructionHologram(Subsystem->GetNewNetConstructionID(), Sent, ClientGun);
	ACompositeHologram* Copy = nullptr;
	for (TActorIterator<ACompositeHologram> It(Client); It; ++It)
	{
		// Keeps the composite that is not the sent one. The annexes are plain factory holograms
		// and do not appear in this iteration.
		Copy = *It == Sent ? Copy : *It;
	}
	ASSERT_TRUE(Copy);
	ASSERT_EQ(Copy->GetHologramChildren().Num(), 1);
	const AKRHologram* const Annex = Copy->GetHologramChildren()[0];
	EXPECT_TRUE(IsNear(Copy->GetActorLocation(), Site));
	EXPECT_TRUE(IsNear(Annex->GetActorLocation(), Site + FVector(0, 1000, 0)));
	EXPECT_FALSE(Copy->IsHidden() || Annex->IsHidden());
	// The reference must lead to the copy's own child and not to the child of the hologram it was
	// copied from.
	EXPECT_EQ(Copy->Ends[1].Get(), GetInput(Annex));
	EXPECT_EQ(Copy->GetPlacementMaterialState(), EHologramMaterialState::HMS_OK);

	const FLogLines Log;
	Advance(59, 0.25f);
	// Three belong to the sent hologram, namely itself, Annex and Spare, and two to the copy.
	// After 59 seconds all five are there, and after 61 the copy and its child are gone.
	EXPECT_EQ(CountHolograms(Client), 5);
	Advance(2, 0.25f);
	EXPECT_EQ(CountHolograms(Client), 3);
	EXPECT_EQ(Log.Count(TEXT("pending Hologram was timed out")), 1);
}

TEST_F(Messages, ALightweightFloorThatIsGoneArrivesAsNone)
{
	UClass* const Slab = ArchitectureClass(TEXT("Slab"));
	BuildLightweight(Server, TEXT("Slab"), Site + FVector(0, 0, 500));
	ASSERT_TRUE(AdvanceUntil([&] { return FindLightweights(Client, Slab).Num() > 0; }, 10));
	Advance(2);
	ClientGun->Hold(RollerRecipe);
	ClientGun->AimAt(Site + FVector(0, 0, 550));
	// The same message is received twice, before and after the floor is removed, so the difference
	// in the result comes from the server's world alone.
	const FConstructHologramMessage Message = ClientGun->MakeMessage();
	ASSERT_TRUE(Gun->Receive(Message));
	EXPECT_EQ(ReasonsOf(Gun->GetHologram()), TEXT(""));

	const FLogLines Log;
	LightweightsOf(Server).RemoveByInstanceIndex(Slab, 0);
	ASSERT_TRUE(Gun->Receive(Message));
	EXPECT_TRUE(Log.Contains(TEXT("Failed to find lightweight buildable")));
	EXPECT_EQ(ReasonsOf(Gun->GetHologram()), TEXT("InvalidFloor"));
}

TEST_F(Messages, TheEnvelopeMayNameALightweightButNoActorThatIsOutOfPlay)
{
	HoldComposite();
	FConstructHologramMessage Message = ClientGun->MakeMessage();
	// Sets the target on the envelope after the message is made, so the serialized payload is
	// unchanged.
	Message.UpgradeActor = BuildLightweight(Server, TEXT("Wall"), Site).SpawnTemporaryBuildable();
	ASSERT_TRUE(Gun->Receive(Message));
	EXPECT_EQ(Received()->GetUpgradedActor(), Message.UpgradeActor.Get());
	EXPECT_EQ(ReasonsOf(Received()), TEXT(""));

	AActor* const Destroyed = Put(TEXT("Machines/Build_Roller"), Site);
	Destroyed->Destroy();
	// Destroy marks the actor, but its memory stays until garbage is collected, so its class can
	// still be read here. Both targets are non-null pointers, yet neither is an actor in play. The
	// message is still read, and the hologram reports the bad placement.
	for (AActor* const Target : { Destroyed, Destroyed->GetClass()->GetDefaultObject<AActor>() })
	{
		Message.UpgradeActor = Target;
		ASSERT_TRUE(Gun->Receive(Message));
		EXPECT_FALSE(Received()->GetUpgradedActor());
		EXPECT_TRUE(ReasonsOf(Received()).Contains(TEXT("InvalidPlacement")));
	}
}

TEST_F(Messages, TheBuilderSeesAnOutlineAroundWhatIsInTheWay)
{
	Put(TEXT("Machines/Build_Smelter"), Site);
	ASSERT_TRUE(AdvanceUntil([&] { return FindBuildingAt(Client, Site) != nullptr; }, 5));
	const auto Outline = [&] { return ClientGun->GetInstigatorCharacter()->GetOutline()->GetOutlineStateColorForActor(FindBuildingAt(Client, Site)); };

	// The outline ends when the hologram moves aside, leaves the neighbourhood, is hidden or is destroyed.
	const TFunction<void()> Endings[] = {
		[&] { ClientGun->AimAt(Site + FVector(500, 0, 0)); },
		[&] { ClientGun->AimAt(Site + FVector(4000, 0, 0)); },
		[&] { ClientGun->AimAt(Site + FVector(0, 0, 5000)); },
		[&] { ClientGun->Hold(WallLampRecipe); },
	};
	ClientGun->Hold(RollerRecipe);
	// Taken by reference, because the index in the failure text is the distance of this element
	// from the start of the array.
	for (const auto& End : Endings)
	{
		// Returns to the overlapping place before each ending, so that red is seen first and its
		// end is a real change.
		ClientGun->AimAt(Site + FVector(300, 0, 0));
		EXPECT_EQ(Outline(), EOutlineColor::OC_RED) << &End - Endings;
		End();
		EXPECT_EQ(Outline(), EOutlineColor::OC_NONE) << &End - Endings;
	}
	// The gun still holds the wall lamp from the last ending, so the softer colour is checked with
	// the lamp and not with the roller.
	ClientGun->AimAt(Site + FVector(0, 210, 0));
	EXPECT_EQ(Outline(), EOutlineColor::OC_SOFTCLEARANCEOVERLAP);
}

TEST_F(Messages, ReferencesArriveAsTheServersOwnObjects)
{
	const ACompositeHologram* const Sent = HoldFullComposite();
	GetInput(Sent)->SetDirection(EFactoryConnectionDirection::FCD_SNAP_ONLY);
	ASSERT_TRUE(Send());

	const ACompositeHologram* const Read = Received();
	const AKRHologram* const Annex = Read->FindChildHologramByName(TEXT("Annex"));
	ASSERT_TRUE(Annex);
	EXPECT_TRUE(IsNear(Annex->GetActorLocation(), Site + FVector(0, 1000, 0)));
	// Compares with ports of the received hologram, since a pointer into the client's world would
	// be wrong here even if it named the same port.
	EXPECT_EQ(Read->Ends[0].Get(), GetOutput(Read));
	EXPECT_EQ(Read->Ends[1].Get(), GetInput(Annex));
	EXPECT_EQ(Read->Resource.GetObject(), FindActor<AKRResourceNode>(Server, TEXT("TinNode_Pure")));
	ASSERT_EQ(Read->Points.Num(), 1);
	EXPECT_EQ(Read->Points[0].Location, FVector(1, 2, 3));
	EXPECT_EQ(Read->GetCachedFactoryConnectionComponents()[0]->GetDirection(), EFactoryConnectionDirection::FCD_SNAP_ONLY);
	EXPECT_EQ(ReasonsOf(Read), TEXT(""));
}

TEST_F(Messages, TheServerKeepsWhatIsNotTheClientsToSay)
{
	AKRBuildable* const Victim = Put(TEXT("Machines/Build_Roller"), Site + FVector(0, -3000, 0));
	ASSERT_TRUE(AdvanceUntil([&] { return FindBuildingAt(Client, Victim->GetActorLocation()) != nullptr; }, 5));
	ACompositeHologram* const Sent = HoldComposite();
	Sent->Copies = 1000000;
	Sent->SetScrollRotateValue(MAX_int32);
	Sent->UpgradeTarget = FindBuildingAt(Client, Victim->GetActorLocation());
	CastChecked<ACompositeHologram>(Sent->AddPart(TEXT("Annex"), SmelterRecipe))->UpgradeTarget = Sent->UpgradeTarget;
	SetValue<APawn*>(Sent, TEXT("mConstructionInstigator"), nullptr);
	ASSERT_TRUE(Send());

	// The value is recorded by the notify function, so this shows both that the notify ran and
	// that it ran after the limit was applied.
	EXPECT_EQ(Received()->CopiesAtLastNotify, ACompositeHologram::MaxCopies);
	EXPECT_EQ(Received()->GetScrollRotateValue(), 127);
	// The client sent null, and the server's hologram still has the instigator of the server's own
	// gun.
	EXPECT_EQ(Received()->GetConstructionInstigator(), Gun->GetInstigator());
	EXPECT_FALSE(Received()->GetUpgradedActor());
	EXPECT_FALSE(Received()->GetHologramChildren()[0]->GetUpgradedActor());

	// A class that upgrades nothing refuses the envelope's target.
	ClientGun->Hold(RollerRecipe);
	ClientGun->AimAt(Site);
	FConstructHologramMessage Message = ClientGun->MakeMessage();
	Message.UpgradeActor = Victim;
	ASSERT_TRUE(Gun->Receive(Message));
	EXPECT_EQ(ReasonsOf(Gun->GetHologram()), TEXT("InvalidPlacement"));
}

TEST_F(Messages, ChildrenFollowTheMessage)
{
	HoldComposite()->AddPart(TEXT("Annex"), JoinerRecipe);
	// The server's hologram already has children before the message comes. The sent Annex has
	// another recipe, so the old one is replaced. The message has no Spare, so that child is kept
	// but disabled and hidden.
	ACompositeHologram* const Own = CastChecked<ACompositeHologram>(Gun->Hold(SmelterRecipe));
	const AKRHologram* const Replaced = Own->AddPart(TEXT("Annex"), RollerRecipe);
	const AKRHologram* const Unnamed = Own->AddPart(TEXT("Spare"), RollerRecipe);
	ASSERT_TRUE(Send());

	EXPECT_FALSE(IsValid(Replaced));
	ASSERT_EQ(Own->GetHologramChildren().Num(), 2);
	// Annex is not a marked property, so it does not travel in the message. It must nevertheless
	// point to the new child and not to the destroyed one.
	EXPECT_EQ(Own->Annex, Own->GetHologramChildren()[0]);
	EXPECT_EQ(Own->Annex->GetRecipe().Get(), LoadContentClass(JoinerRecipe));
	EXPECT_FALSE(Own->Annex->IsDisabled() || Own->Annex->IsHidden());
	EXPECT_TRUE(Unnamed->IsDisabled() && Unnamed->IsHidden());
}

TEST_F(Messages, TheFeetAreThoseOfTheSentPlace)
{
	// The slab lies near the place where the server's gun aims, and the sent place is 3000 away
	// from there. An offset near 0 shows that the feet were measured again after the hologram
	// moved.
	Put(TEXT("Architecture/Build_SolidSlab"), Site + FVector(600, 0, 50));
	Gun->Hold(StilthouseRecipe);
	Gun->AimAt(Site);
	ClientGun->Hold(StilthouseRecipe);
	ClientGun->AimAt(Site + FVector(0, 3000, 0));
	ASSERT_TRUE(Send());
	EXPECT_NEAR(Gun->GetHologram()->FindComponentByClass<UKRFactoryLegsComponent>()->GetFeetOffsets()[0].OffsetZ, 0, 1);
}

TEST_F(Messages, MalformedMessagesFail)
{
	const auto Nest = [](ACompositeHologram* Hologram, int32 Depth)
	{
		for (int32 Level = 0; Level < Depth; ++Level)
		{
			Hologram = CastChecked<ACompositeHologram>(Hologram->AddPart(TEXT("Annex"), SmelterRecipe));
		}
	};
	// The first three faults concern the name, the class and the recipe of a child. Then come a
	// tree that is too deep, an infinite and a NaN coordinate, and two references to an object of
	// the wrong type. The cast and SetObject get past the type checks that the members would
	// otherwise make.
	const TFunction<void(ACompositeHologram*)> Faults[] = {
		[](ACompositeHologram* Sent) { Sent->AddPart(TEXT("Stranger"), RollerRecipe); },
		[](ACompositeHologram* Sent) { Sent->AddPart(TEXT("Annex"), WallLampRecipe); },
		[](ACompositeHologram* Sent)
		{ SetValue(Sent->AddPart(TEXT("Annex"), RollerRecipe), TEXT("mRecipe"), LoadContentClass(TEXT("Machines/Recipe_TinCan"))); },
		[&](ACompositeHologram* Sent) { Nest(Sent, 9); },
		[](ACompositeHologram* Sent) { SetValue(Sent, TEXT("mHologramLockLocation"), FVector(0, std::numeric_limits<double>::infinity(), 0)); },
		[](ACompositeHologram* Sent) { Sent->Points.AddDefaulted_GetRef().Location.Z = std::numeric_limits<double>::quiet_NaN(); },
		[](ACompositeHologram* Sent) { ValueOf<TObjectPtr<AKRBuildable>>(Sent, TEXT("mSnappedBuilding")) = reinterpret_cast<AKRBuildable*>(Sent->GetOwner()); },
		[](ACompositeHologram* Sent) { Sent->Resource.SetObject(Sent->GetOwner()); },
	};
	for (const auto& Fault : Faults)
	{
		// Starts from a new hologram for each fault, so that one fault cannot hide behind another.
		Fault(HoldComposite());
		EXPECT_FALSE(Send()) << &Fault - Faults;
	}
	// Eight levels below the root are the most that is accepted; the fault above has nine.
	Nest(HoldComposite(), 8);
	EXPECT_TRUE(Send());

	// A default object is either refused or not found.
	SetValue<UObject*>(HoldComposite(), TEXT("mSnappedBuilding"), LoadContentClass(TEXT("Machines/Build_Roller"))->GetDefaultObject());
	// The return value is left unchecked, since refusing the message and reading it without the
	// object are both right.
	Send();
	EXPECT_FALSE(Received()->GetSnappedBuilding());

	// Without children the payload starts with four counts, and it always ends with the direction of a port.
	HoldComposite();
	const FConstructHologramMessage Valid = ClientGun->MakeMessage();
	// Bit 20 changes the first count by 1048576, while bits 32, 64 and 96 are the lowest of the
	// next three and change them by one. Large and small errors must both be noticed.
	for (const int64 Bit : { int64(20), int64(32), int64(64), int64(96), Valid.NumBits - 6 })
	{
		FConstructHologramMessage Message = Valid;
		// The remainder is taken before the shift. Bit 20, for example, is in byte 2 under the
		// mask 1 << 4 = 16.
		Message.SerializedHologramData[Bit / 8] ^= 1 << Bit % 8;
		EXPECT_FALSE(Gun->Receive(Message)) << Bit;
	}
	// A negative length, and one that reaches past the bytes sent: 8 more bits always need one
	// more byte than the array has.
	for (const int64 NumBits : { int64(-1), Valid.NumBits + 8 })
	{
		FConstructHologramMessage Message = Valid;
		Message.NumBits = NumBits;
		EXPECT_FALSE(Gun->Receive(Message));
	}
}

TEST_F(Messages, CutAndFlippedMessagesHarmNobody)
{
	HoldFullComposite();
	const FConstructHologramMessage Valid = ClientGun->MakeMessage();
	// Tries each length from no bytes up to one byte less than the whole, and none of them may
	// pass as a complete message.
	for (int32 NumBytes = 0; NumBytes < Valid.SerializedHologramData.Num(); ++NumBytes)
	{
		FConstructHologramMessage Cut = Valid;
		Cut.SerializedHologramData.SetNum(NumBytes);
		Cut.NumBits = NumBytes * 8;
		ASSERT_FALSE(Gun->Receive(Cut)) << NumBytes;
	}
	for (int64 Bit = 0; Bit < Valid.NumBits; ++Bit)
	{
		FConstructHologramMessage Flipped = Valid;
		Flipped.SerializedHologramData[Bit / 8] ^= 1 << Bit % 8;
		// Some flips give another message that is valid, such as a slightly different position, so
		// acceptance is no failure. An accepted transform must still be free of NaN.
		if (Gun->Receive(Flipped))
		{
			ASSERT_FALSE(Received()->GetActorTransform().ContainsNaN()) << Bit;
		}
	}
	// After all the damaged messages, the same gun must still take the intact one and find nothing
	// wrong with its place.
	ASSERT_TRUE(Gun->Receive(Valid));
	EXPECT_EQ(ReasonsOf(Received()), TEXT(""));
}
