#pragma once

#include "CoreMinimal.h"
#include "Subsystems/Subsystem.h"
#include "Templates/Casts.h"
#include "UObject/GCObject.h"
#include "Templates/SubclassOf.h"

/** The subsystems of one owner. */
class ENGINE_API FSubsystemCollectionBase : public FGCObject
{
public:
	explicit FSubsystemCollectionBase(UClass* InBaseType);
	virtual ~FSubsystemCollectionBase() override;

	/** Creates one subsystem of each class that asks to be created, including content classes. */
	void Initialize(UObject* NewOuter);
	/** Deinitialises the subsystems in the reverse order of their creation. */
	void Deinitialize();
	bool IsInitialized() const { return Outer != nullptr; }

	/** Creates and initialises another subsystem first. Call it from a subsystem's Initialize. */
	USubsystem* InitializeDependency(TSubclassOf<USubsystem> SubsystemClass);
	template<typename SubsystemClass> SubsystemClass* InitializeDependency()
	{
		return Cast<SubsystemClass>(InitializeDependency(SubsystemClass::StaticClass()));
	}

	virtual void AddReferencedObjects(FReferenceCollector& Collector) override;
	virtual FString GetReferencerName() const override { return TEXT("FSubsystemCollectionBase"); }

protected:
	/** Returns the subsystem of exactly this class, or else the first one that derives from it. */
	USubsystem* GetSubsystemInternal(UClass* SubsystemClass) const;
	const TArray<TObjectPtr<USubsystem>>& GetAll() const { return Subsystems; }
	/** Sets the base class of the subsystems. It is set late, because collections are constructed before the class may be requested. */
	void SetBaseType(UClass* InBaseType) { BaseType = InBaseType; }

private:
	USubsystem* AddAndInitializeSubsystem(UClass* SubsystemClass);

	TArray<TObjectPtr<USubsystem>> Subsystems;
	mutable TMap<UClass*, USubsystem*> Found;
	UClass* BaseType;
	UObject* Outer = nullptr;
};

template<typename TBaseType> class FObjectSubsystemCollection : public FSubsystemCollectionBase
{
public:
	FObjectSubsystemCollection()
		: FSubsystemCollectionBase(nullptr)
	{}

	void Initialize(UObject* NewOuter)
	{
		SetBaseType(TBaseType::StaticClass());
		FSubsystemCollectionBase::Initialize(NewOuter);
	}

	template<typename SubsystemClass> SubsystemClass* GetSubsystem(const TSubclassOf<SubsystemClass>& Class) const
	{
		return static_cast<SubsystemClass*>(GetSubsystemInternal(Class));
	}

	template<typename SubsystemClass> TArray<SubsystemClass*> GetSubsystemArrayCopy(const TSubclassOf<SubsystemClass>& Class) const
	{
		TArray<SubsystemClass*> Result;
		for (const TObjectPtr<USubsystem>& Subsystem : GetAll())
		{
			if (Subsystem->IsA(Class))
			{
				Result.Add(static_cast<SubsystemClass*>(Subsystem.Get()));
			}
		}
		return Result;
	}

	template<typename Func> void ForEachSubsystem(Func&& Function) const
	{
		for (int32 Index = 0; Index < GetAll().Num(); ++Index)
		{
			Function(static_cast<TBaseType*>(GetAll()[Index].Get()));
		}
	}
};
