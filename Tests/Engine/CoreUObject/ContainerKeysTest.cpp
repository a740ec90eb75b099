/*
 * Compares a typed TSet with a reflected helper that works on the same set, then checks that
 * delegates reach an object by name, by method and by lambda. The macro passes each set with its
 * name and elements to the template, which adds on one side and searches on the other.
 */
#include "ContainerKeys.h"

#include "Containers/StringConv.h"
#include "UObject/UnrealType.h"

#include <gtest/gtest.h>

namespace
{
	/** What the one side adds the other finds: both must agree on hash and equality. */
	template<typename T> void BothSidesFind(UKeyObject* Object, TSet<T>& Set, const TCHAR* Member, std::initializer_list<T> Elements)
	{
		// The helper interprets the memory of Set through this property, so Member must name the
		// very set that is passed in.
		const FSetProperty* Property = FindFProperty<FSetProperty>(UKeyObject::StaticClass(), Member);
		ASSERT_TRUE(Property) << TCHAR_TO_UTF8(Member);
		FScriptSetHelper Helper(Property, &Set);
		for (const T& Element : Elements)
		{
			// An emptied set gives its first element index 0, which is the index expected below.
			Set.Reset();
			Set.Add(Element);
			EXPECT_EQ(Helper.FindElementIndex(&Element), 0) << TCHAR_TO_UTF8(Member);
			// Removes what the typed side added, so that Contains can succeed only through
			// AddElement.
			Helper.EmptyElements();
			Helper.AddElement(&Element);
			EXPECT_TRUE(Set.Contains(Element)) << TCHAR_TO_UTF8(Member);
		}
	}
}

TEST(ContainerKeys, TypedAndReflectedSidesAgree)
{
	UKeyObject* Object = NewObject<UKeyObject>();
	UClass* Class = UKeyObject::StaticClass();
// T is deduced from the set and from the list, so both must agree exactly; hence casts such as
// uint8(0).
#define CHECK_KEYS(Member, ...) BothSidesFind(Object, Object->Member, TEXT(#Member), { __VA_ARGS__ })
	CHECK_KEYS(Bytes, uint8(0), uint8(255));
	CHECK_KEYS(Numbers, 1, -1);
	CHECK_KEYS(LongNumbers, int64(1), int64(-1) << 40);
	CHECK_KEYS(Floats, 0.f, -0.f, 1.5f);
	CHECK_KEYS(Doubles, 0.0, -0.0, 1e300);
	CHECK_KEYS(Bools, true, false);
	CHECK_KEYS(Names, FName(), FName(TEXT("Iron_3")));
	CHECK_KEYS(Strings, FString(), FString(TEXT("Ünicode and Case")));
	CHECK_KEYS(Modes, EKeyMode::On);
	CHECK_KEYS(Plains, TEnumAsByte<EKeyPlain>(KeyPlain_Two));
	CHECK_KEYS(Guids, FGuid(1, 2, 3, 4));
	CHECK_KEYS(Vectors, FVector(1, 2, 3));
	CHECK_KEYS(IntVectors, FIntVector(1, 2, 3));
	CHECK_KEYS(RawObjects, static_cast<UObject*>(Object), static_cast<UObject*>(nullptr));
	CHECK_KEYS(Objects, TObjectPtr<UObject>(Object));
	CHECK_KEYS(Classes, TSubclassOf<UObject>(Class));
	CHECK_KEYS(WeakObjects, TWeakObjectPtr<UObject>(Object));
	CHECK_KEYS(SoftObjects, TSoftObjectPtr<UObject>(Class));
	CHECK_KEYS(SoftClasses, TSoftClassPtr<UObject>(Class));
	CHECK_KEYS(Paths, FSoftObjectPath(Class));
	CHECK_KEYS(Interfaces, TScriptInterface<IKeyInterface>(Object));
#undef CHECK_KEYS
}

TEST(ContainerKeys, DelegatesReachObjects)
{
	UKeyObject* Object = NewObject<UKeyObject>();
	TDelegate<int32(uint8, double, FString&)> ByName;
	ByName.BindUFunction(Object, FName(TEXT("Measure")));
	FString Text = TEXT("four");
	// 1 + 2 + the 5 characters of "four!" make 8.
	EXPECT_EQ(ByName.Execute(1, 2.0, Text), 8);
	EXPECT_EQ(Text, TEXT("four!"));

	TMulticastDelegate<void(int32)> OnValue;
	OnValue.AddUObject(Object, &UKeyObject::OnValue);
	// With a value of 1 the method adds 1 and this adds 100, so a Sum of 101 proves one call of
	// each.
	OnValue.AddWeakLambda(Object, [Object](int32 Value) { Object->Sum += 100 * Value; });
	OnValue.Broadcast(1);
	EXPECT_EQ(Object->Sum, 101);
	// Both bindings hold the object weakly, so they go stale at once, before a collection runs.
	Object->MarkAsGarbage();
	OnValue.Broadcast(1);
	EXPECT_EQ(Object->Sum, 101);
	EXPECT_FALSE(OnValue.IsBound());
	EXPECT_FALSE(ByName.IsBound());
}
