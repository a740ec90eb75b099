#pragma once

#include "ConveyorFixture.h"
#include "Conveyors/KRConveyorChainRemoteCallObject.h"
#include "Engine/NetConnection.h"
#include "EngineUtils.h"
#include "GameFramework/Pawn.h"
#include "Net/NetSocket.h"
#include "Player/KRPlayerController.h"
#include "UObject/CoreNet.h"
#include "Views.h"

/** Lines of belts, and clients who see what lies on them. */
class ChainReplication : public FConveyorFixture
{
public:
	virtual ~ChainReplication() override { NetSockets::SetLocalConditions(FNetLineConditions()); }

	/** Opens a client, and moves all players to the origin, where the lines begin. */
	FTestWorld& Join(FTestWorld& Server)
	{
		FTestWorld& Client = OpenClient(Server);
		MovePlayers(Server, 0.0);
		return Client;
	}

	static void MovePlayers(UWorld* Server, double Y)
	{
		for (const APlayerController* const Controller : TActorRange<APlayerController>(Server))
		{
			Controller->GetPawn()->SetActorLocation(FVector(0.0, Y, 100.0));
		}
	}

	/** Returns the client's copy of the line's chain, or null. */
	static AKRConveyorChainActor* FindChain(const FTestWorld& Client, const FLine& Line)
	{
		const auto* const Belt = Cast<AKRBuildableConveyorBase>(FindOnClient(Client, Line.GetBelts()[0]));
		return Belt && IsValid(Belt->GetConveyorChainActor()) ? Belt->GetConveyorChainActor() : nullptr;
	}

	/** Returns the items that the client's belts show, in the form of FLine::GetItems. */
	static TArray<FConveyorBeltItem> GetShownItems(const FTestWorld& Client, const FLine& Line)
	{
		TArray<FConveyorBeltItem> All;
		float Start = 0.f;
		for (const AKRBuildableConveyorBase* const Belt : Line.GetBelts<AKRBuildableConveyorBase>())
		{
			const auto* const Copy = Cast<AKRBuildableConveyorBase>(FindOnClient(Client, Belt));
			TArray<FConveyorBeltItem> Items = Copy ? Copy->GetItems() : TArray<FConveyorBeltItem>();
			for (FConveyorBeltItem& Item : Items)
			{
				Item.Offset += Start;
			}
			All.Insert(Items, 0);
			Start += Belt->GetLength();
		}
		return All;
	}

	/** Compares classes, order and places. A waiting lead item has passed the end by up to one step, which differs between the machines. */
	static testing::AssertionResult Shows(const FTestWorld& Client, const FLine& Line, float Tolerance = 50.f)
	{
		const TArray<FConveyorBeltItem> Shown = GetShownItems(Client, Line);
		const TArray<FConveyorBeltItem> Real = Line.GetItems();
		if (Shown.Num() != Real.Num())
		{
			return testing::AssertionFailure() << "the client shows " << Shown.Num() << " items of " << Real.Num();
		}
		for (int32 Index = 0; Index < Real.Num(); ++Index)
		{
			if (Shown[Index].Item.ItemClass != Real[Index].Item.ItemClass || FMath::Abs(Shown[Index].Offset - Real[Index].Offset) > Tolerance)
			{
				return testing::AssertionFailure() << "item " << Index << " differs; it is at " << Shown[Index].Offset << " and " << Real[Index].Offset;
			}
		}
		return testing::AssertionSuccess();
	}

	struct FObservation
	{
		/** How far the client's items are behind the server's, in the mean of all items and frames. */
		double Lag = 0.0;
		/** How often the client has asked for all items. */
		int32 NumRequests = 0;
	};

	/** Lets time pass, and watches how a client follows a line. */
	FObservation Observe(const FTestWorld& Client, const FLine& Line, double Seconds)
	{
		FObservation Observation;
		int32 NumCompared = 0;
		bool bWasWaiting = false;
		for (double Time = 0.0; Time < Seconds; Time += DefaultStep)
		{
			Advance(DefaultStep);
			AKRConveyorChainActor* const Chain = FindChain(Client, Line);
			const bool bIsWaiting = Chain->IsWaitingForItemUpdate();
			Observation.NumRequests += bIsWaiting && !bWasWaiting;
			bWasWaiting = bIsWaiting;

			const TArray<FConveyorBeltItem> Shown = GetShownItems(Client, Line), Real = Line.GetItems();
			// The client still shows these in front of the others, although the server no longer has them.
			const int32 NumGone = Chain->GetItemRemovals().GetNumWaiting();
			for (int32 Index = 0; Index < Real.Num(); ++Index, ++NumCompared)
			{
				Observation.Lag += Real[Index].Offset - (Shown.IsValidIndex(Index + NumGone) ? Shown[Index + NumGone].Offset : 0.f);
			}
		}
		Observation.Lag /= NumCompared;
		return Observation;
	}

	static void PickOff(const FLine& Line, int32 DistanceFromLead)
	{
		AKRConveyorChainActor* const Chain = Line.GetChain();
		if (Chain && DistanceFromLead < Chain->GetNumActualItems())
		{
			Chain->Factory_RemoveItemAt((Chain->GetLeadItemIndex() + DistanceFromLead) % Chain->GetNumSlots(), nullptr);
		}
	}

	/** Puts alternating items on the first belt, from its end backwards. */
	static void Fill(const FLine& Line, int32 Num)
	{
		AKRBuildableConveyorBelt* const Belt = Line.GetBelts()[0];
		TArray<FConveyorBeltItem> Items;
		for (int32 Index = 0; Index < Num; ++Index)
		{
			Items.Emplace(Line.Source->MakeItem(Index), Belt->GetLength() + 1.f - Index * FConveyorBeltItem::Spacing);
		}
		Belt->AddItems(MoveTemp(Items));
	}

	/** Spawns a line that takes nothing in and gives nothing out until the test says so. */
	static FLine SpawnIdleLine(UWorld* World, const TCHAR* Package, const TArray<float>& Lengths, int32 Row = 0)
	{
		const FLine Line = FLine::Spawn(World, Package, Lengths, Row);
		Line.Source->MaxGiven = 0;
		Line.Sink->bTakes = false;
		return Line;
	}

	/** Spawns a line whose belts differ in speed. */
	static FLine SpawnMixedLine(UWorld* World, int32 Row)
	{
		const FLine Line = FLine::Spawn(World, FastBelt, {}, Row);
		UKRFactoryConnectionComponent* Source = Line.Source->Output;
		FVector Start(0.0, Row * 1000.0, 0.0);
		for (const TCHAR* const Package : { MediumBelt, FastBelt, SlowBelt, FastBelt })
		{
			Source = SpawnBeltRun(World, Package, Start, { 600.f }, Source)[0]->GetConnection1();
			Start.X += 600.0;
		}
		Source->SetConnection(Line.Sink->Input);
		return Line;
	}

	static UKRConveyorChainRemoteCallObject* GetCalls(const APlayerController* Controller)
	{
		return CastChecked<AKRPlayerController>(Controller)->GetRemoteCallObjectOfClass<UKRConveyorChainRemoteCallObject>();
	}
	static UNetConnection* GetFirstConnection(UWorld* Server) { return Server->GetFirstPlayerController()->GetNetConnection(); }

	/** The two rings as the engine sees them: as replicated properties that write and read themselves. */
	static FConveyorItemRemovalItems& Removals(AKRConveyorChainActor* Chain) { return const_cast<FConveyorItemRemovalItems&>(Chain->GetItemRemovals()); }
	static FConveyorItemAdditionItems& Additions(AKRConveyorChainActor* Chain) { return const_cast<FConveyorItemAdditionItems&>(Chain->GetItemAdditions()); }

	/** Takes the delta that the ring would send next. The client does not get it unless the test delivers it. */
	template<class RingType> static FBitReader TakeDelta(RingType& Ring, UNetConnection* Connection)
	{
		FBitWriter Writer(64, true);
		FNetDeltaSerializeInfo Info;
		Info.Writer = &Writer;
		Info.Connection = Connection;
		const bool bWrote = Ring.NetDeltaSerialize(Info);
		EXPECT_EQ(bWrote, Writer.GetNumBits() > 0);
		return FBitReader(Writer.GetData(), Writer.GetNumBits());
	}

	template<class RingType> static void Deliver(RingType& Ring, FBitReader Delta)
	{
		FNetDeltaSerializeInfo Info;
		Info.Reader = &Delta;
		Ring.NetDeltaSerialize(Info);
	}
};
