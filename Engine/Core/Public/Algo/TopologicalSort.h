#pragma once

#include "Algo/Range.h"
#include "Containers/Map.h"

namespace Algo
{
	enum class ETopologicalSort
	{
		None,
		AllowCycles // breaks a cycle at its first element; without this flag, a cycle ends the sort
	};

	/**
	 * Moves the dependencies of each element before it. GetElementDependencies returns a range of elements; those that are not in UniqueRange are
	 * ignored. Elements that do not depend on each other keep their order. Returns false and changes nothing if there is a cycle that is not allowed.
	 */
	template<typename RangeType, typename GetElementDependenciesType>
	bool KahnTopologicalSort(RangeType& UniqueRange, GetElementDependenciesType GetElementDependencies, ETopologicalSort Flags = ETopologicalSort::None)
	{
		using ElementType = Private::TElement<RangeType>;
		const int32 Num = int32(Private::GetNum(UniqueRange));
		if (Num < 2)
		{
			return true;
		}
		ElementType* Data = Private::GetData(UniqueRange);

		TMap<ElementType, int32> Indices;
		Indices.Reserve(Num);
		for (int32 Index = 0; Index < Num; ++Index)
			Indices.Add(Data[Index], Index);

		TArray<TArray<int32>> Dependents;
		TArray<int32> NumMissing;
		Dependents.SetNum(Num);
		NumMissing.SetNumZeroed(Num);
		for (int32 Index = 0; Index < Num; ++Index)
		{
			for (const auto& Dependency : Invoke(GetElementDependencies, Data[Index]))
			{
				const int32* Found = Indices.Find(Dependency);
				if (Found && *Found != Index)
				{
					Dependents[*Found].Add(Index);
					++NumMissing[Index];
				}
			}
		}

		// The indices of the elements whose dependencies are all done. The lowest index is next.
		TArray<int32> Ready;
		for (int32 Index = 0; Index < Num; ++Index)
		{
			if (NumMissing[Index] == 0)
				Ready.HeapPush(Index);
		}
		TArray<int32> Order;
		Order.Reserve(Num);
		int32 FirstOpen = 0;
		while (Order.Num() < Num)
		{
			int32 Next;
			if (Ready.Num() > 0)
			{
				Ready.HeapPop(Next, false);
			}
			else if (Flags == ETopologicalSort::AllowCycles)
			{
				while (NumMissing[FirstOpen] <= 0)
					++FirstOpen;
				Next = FirstOpen;
			}
			else
			{
				return false;
			}
			NumMissing[Next] = -1;
			Order.Add(Next);
			for (int32 Dependent : Dependents[Next])
			{
				if (NumMissing[Dependent] > 0 && --NumMissing[Dependent] == 0)
					Ready.HeapPush(Dependent);
			}
		}

		TArray<ElementType> Sorted;
		Sorted.Reserve(Num);
		for (int32 Index : Order)
			Sorted.Add(MoveTemp(Data[Index]));
		for (int32 Index = 0; Index < Num; ++Index)
			Data[Index] = MoveTemp(Sorted[Index]);
		return true;
	}
}
