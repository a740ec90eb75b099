#pragma once

#include "Belts.h"
#include "Buildings.h"
#include "ConveyorTypes.h"
#include "Conveyors/KRConveyorChainActor.h"
#include "Conveyors/KRFactoryConnectionComponent.h"

#include <numeric>
#include <vector>

/** A run of belts between two terminals. It is found again by its place, after its belts were replaced or the world was loaded. */
struct FLine
{
	ABeltTerminal* Source = nullptr;
	ABeltTerminal* Sink = nullptr;

	static FVector SourceLocation(int32 Row) { return FVector(-500.0, Row * 1000.0, 0.0); }
	static FVector SinkLocation(int32 Row) { return FVector(-1000.0, Row * 1000.0, 0.0); }

	/** Without lengths, the two terminals stay unlinked. */
	static FLine Spawn(UWorld* World, const TCHAR* Package, const TArray<float>& Lengths, int32 Row = 0)
	{
		const FLine Line{ SpawnBuilding<ABeltTerminal>(World, ABeltTerminal::StaticClass(), FTransform(SourceLocation(Row))),
			SpawnBuilding<ABeltTerminal>(World, ABeltTerminal::StaticClass(), FTransform(SinkLocation(Row))) };
		SpawnBeltRun(World, Package, FVector(0.0, Row * 1000.0, 0.0), Lengths, Line.Source->Output, Line.Sink->Input);
		return Line;
	}

	static FLine Find(UWorld* World, int32 Row = 0)
	{
		return { FindBuildingAt<ABeltTerminal>(World, SourceLocation(Row)), FindBuildingAt<ABeltTerminal>(World, SinkLocation(Row)) };
	}

	/** Returns the conveyors with the upstream one first. */
	template<class T = AKRBuildableConveyorBelt> TArray<T*> GetBelts() const
	{
		TArray<T*> Belts;
		for (T* Belt = Cast<T>(Source->Output->GetConnectedBuildable()); Belt; Belt = Cast<T>(Belt->GetConnection1()->GetConnectedBuildable()))
		{
			Belts.Add(Belt);
		}
		return Belts;
	}

	AKRConveyorChainActor* GetChain() const { return GetBelts<AKRBuildableConveyorBase>()[0]->GetConveyorChainActor(); }

	/** Returns all items front first, with their distance from the start of the line, not counting gaps. */
	TArray<FConveyorBeltItem> GetItems() const
	{
		TArray<FConveyorBeltItem> All;
		float Start = 0.f;
		for (const AKRBuildableConveyorBase* const Belt : GetBelts<AKRBuildableConveyorBase>())
		{
			TArray<FConveyorBeltItem> Items = Belt->GetItems();
			for (FConveyorBeltItem& Item : Items)
			{
				Item.Offset += Start;
			}
			All.Insert(Items, 0);
			Start += Belt->GetLength();
		}
		return All;
	}

	std::vector<int32> GetNumbers() const
	{
		std::vector<int32> Numbers;
		for (const FConveyorBeltItem& Item : GetItems())
		{
			Numbers.push_back(ABeltTerminal::GetNumber(Item.Item));
		}
		return Numbers;
	}

	std::vector<int32> GetTaken() const { return { Sink->Taken.GetData(), Sink->Taken.GetData() + Sink->Taken.Num() }; }

	/** Describes all that the line has delivered and holds, with exact offsets. */
	FString Describe() const
	{
		FString Text = FString::Printf(TEXT("%i given, %i taken:"), Source->NumGiven, Sink->Taken.Num());
		for (const FConveyorBeltItem& Item : GetItems())
		{
			Text += FString::Printf(TEXT(" %s#%i@%.5f"), *Item.Item.ItemClass->GetName(), ABeltTerminal::GetNumber(Item.Item), Item.Offset);
		}
		return Text;
	}
};

/** Returns 0, 1, 2 and so on. */
inline std::vector<int32> FirstNumbers(size_t Num)
{
	std::vector<int32> Numbers(Num);
	std::iota(Numbers.begin(), Numbers.end(), 0);
	return Numbers;
}

class FConveyorFixture : public FBuildingFixture
{
public:
	static constexpr float SubStep = 0.05f;

	/** Runs only the factory, for this many seconds. */
	static void RunFactory(UWorld* World, float Seconds, float Step = SubStep)
	{
		for (int32 NumLeft = FMath::RoundToInt(Seconds / Step); NumLeft > 0; --NumLeft)
		{
			AKRBuildableSubsystem::Get(World)->TickFactory(Step, LEVELTICK_All);
		}
	}
};
