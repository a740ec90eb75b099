#pragma once

#include <atomic>

#include "Containers/Array.h"
#include "Containers/Map.h"
#include "Math/NumericLimits.h"
#include "UObject/GeneratedTypes.h"
#include "UObject/Object.h"
#include "UObject/ReferenceSchema.h"
#include "UObject/StructOpsTypeTraits.h"
#include "UObject/TopLevelAssetPath.h"

class FArchive;
class FField;
class FProperty;
class FText;

/** The base class of all objects that describe a type or a function. */
class COREUOBJECT_API UField : public UObject
{
public:
	using Super = UObject;
	using ThisClass = UField;
	static UClass* StaticClass();

	UField* Next = nullptr; // the next function of the same class

	UClass* GetOwnerClass() const;
	UStruct* GetOwnerStruct() const;

	// Metadata: the "meta" entries of the markup, and the declaration's comment under the key ToolTip.
	bool HasMetaData(const TCHAR* Key) const { return FindMetaData(Key) != nullptr; }
	bool HasMetaData(const FName& Key) const { return HasMetaData(*Key.ToString()); }
	FString GetMetaData(const TCHAR* Key) const;
	FString GetMetaData(const FName& Key) const { return GetMetaData(*Key.ToString()); }

protected:
	const ReflectedTypes::FMetaData* MetaData = nullptr; // the header tool's table
	uint16 NumMetaData = 0;

	const char* FindMetaData(const TCHAR* Key) const;
	friend class FTypeRegistry;
};

/** A type with properties: a structure, a class or the parameters of a function. */
class COREUOBJECT_API UStruct : public UField
{
public:
	using Super = UField;
	using ThisClass = UStruct;
	static UClass* StaticClass();

	UField* Children = nullptr; // functions, in declaration order
	FField* ChildProperties = nullptr; // own properties, in declaration order
	int32 PropertiesSize = 0;
	int32 MinAlignment = 1;

	FProperty* PropertyLink = nullptr; // All properties, from the most derived type to the base, linked by PropertyLinkNext.
	FProperty* SaveGameLink = nullptr; // The few properties that saved games hold, linked by SaveGameLinkNext.
	FReferenceSchemaSlot ReferenceSchema; // see FReferenceSchema::Of

	~UStruct() override;

	UStruct* GetSuperStruct() const { return SuperStruct; }
	void SetSuperStruct(UStruct* NewSuperStruct);

	FORCEINLINE bool IsChildOf(const UStruct* SomeBase) const { return SomeBase && SomeBase->Depth <= Depth && Bases[SomeBase->Depth] == SomeBase; }
	template<class T> bool IsChildOf() const { return IsChildOf(T::StaticClass()); }

	int32 GetStructureSize() const { return Align(PropertiesSize, MinAlignment); }
	int32 GetPropertiesSize() const { return PropertiesSize; }
	int32 GetMinAlignment() const { return MinAlignment; }
	/** Returns the prefix of the type's C++ name: "A", "U" or "F". */
	virtual const TCHAR* GetPrefixCPP() const { return TEXT("F"); }
	FTopLevelAssetPath GetStructPathNameAsAssetPath() const;

	FProperty* FindPropertyByName(FName InName) const;
	FString GetAuthoredNameForField(const FField* Field) const;

	/** Construct and destroy values of this type in raw memory. */
	virtual void InitializeStruct(void* Dest, int32 ArrayDim = 1) const;
	virtual void DestroyStruct(void* Dest, int32 ArrayDim = 1) const;

	/** Serializes the properties one after the other, without tags. */
	virtual void SerializeBin(FArchive& Ar, void* Data) const;
	/** Serializes the name, type, size and value of each property that differs from Defaults. The name None ends the list. */
	virtual void SerializeTaggedProperties(
		FArchive& Ar, uint8* Data, UStruct* DefaultsStruct, uint8* Defaults, const UObject* BreakRecursionIfFullyLoad = nullptr) const;

private:
	UStruct* SuperStruct = nullptr;
	int32 Depth = 0;
	const UStruct** Bases = nullptr; // The chain of base types, from the root down to this type.

	friend class FTypeRegistry;
	friend class FGarbageCollector;
};

/** Describes a structure. */
class COREUOBJECT_API UScriptStruct : public UStruct
{
public:
	using Super = UStruct;
	using ThisClass = UScriptStruct;
	using ICppStructOps = ::ICppStructOps;
	static UClass* StaticClass();

	EStructFlags StructFlags = STRUCT_NoFlags;

	ICppStructOps* GetCppStructOps() const { return CppStructOps; }
	FString GetStructCPPName() const { return FString(TEXT("F")) + GetName(); }
	bool HasDefaults() const { return CppStructOps != nullptr; }

	void InitializeStruct(void* Dest, int32 ArrayDim = 1) const override;
	void DestroyStruct(void* Dest, int32 ArrayDim = 1) const override;
	void CopyScriptStruct(void* Dest, const void* Src, int32 ArrayDim = 1) const;
	void ClearScriptStruct(void* Dest, int32 ArrayDim = 1) const;
	/** Compares two values with the struct's own comparison, or else property by property. With neither, the values count as different. */
	bool CompareScriptStruct(const void* A, const void* B, uint32 PortFlags) const;
	uint32 GetStructTypeHash(const void* Src) const;

	/** Writes or reads one value with the struct's own serializer, or else property by property. */
	void SerializeItem(FArchive& Ar, void* Value, const void* Defaults) const;
	const TCHAR* ImportText(const TCHAR* Buffer, void* Value, UObject* OwnerObject, int32 PortFlags, FOutputDevice* ErrorText, const FString& StructName,
		bool bAllowNativeOverride = true) const;
	void ExportText(FString& ValueStr, const void* Value, const void* Defaults, UObject* OwnerObject, int32 PortFlags, UObject* ExportRootScope,
		bool bAllowNativeOverride = true) const;

private:
	ICppStructOps* CppStructOps = nullptr;
	friend class FTypeRegistry;
};

/** Describes an enumeration. */
class COREUOBJECT_API UEnum : public UField
{
public:
	using Super = UField;
	using ThisClass = UEnum;
	static UClass* StaticClass();

	enum class ECppForm
	{
		Regular,
		Namespaced,
		EnumClass
	};

	FString CppType;

	ECppForm GetCppForm() const { return CppForm; }
	bool IsFlags() const { return bIsFlags; }

	/** Returns the number of entries, including the hidden last entry "_MAX". */
	int32 NumEnums() const { return Names.Num(); }
	int64 GetMaxEnumValue() const;
	bool IsValidEnumValue(int64 InValue) const { return GetIndexByValue(InValue) != INDEX_NONE; }

	int32 GetIndexByValue(int64 InValue) const;
	/** Finds an entry by its name, with or without the scope: "EMode::Fast" or "Fast". */
	int32 GetIndexByName(FName InName, int32 Flags = 0) const;
	int32 GetIndexByNameString(const FString& SearchString, int32 Flags = 0) const;
	int64 GetValueByIndex(int32 Index) const;
	int64 GetValueByName(FName InName, int32 Flags = 0) const;
	int64 GetValueByNameString(const FString& SearchString, int32 Flags = 0) const;

	/** Returns the entry's full name: "EMode::Fast" in a scoped enumeration, "MODE_Fast" in a plain one. */
	FName GetNameByIndex(int32 Index) const;
	FName GetNameByValue(int64 InValue) const;
	/** Returns the entry's name without the scope, such as "Fast". */
	FString GetNameStringByIndex(int32 Index) const;
	FString GetNameStringByValue(int64 InValue) const;
	FText GetDisplayNameTextByIndex(int32 Index) const;
	FText GetDisplayNameTextByValue(int64 InValue) const;
	FString GenerateFullEnumName(const TCHAR* InEnumName) const;

	using UField::HasMetaData;
	using UField::GetMetaData;
	bool HasMetaData(const TCHAR* Key, int32 Index) const { return FindMetaData(Key, Index) != nullptr; }
	FString GetMetaData(const TCHAR* Key, int32 Index) const;

	template<typename EnumType> static FString GetValueAsString(EnumType Value) { return StaticEnum<EnumType>()->GetNameByValue(int64(Value)).ToString(); }
	template<typename EnumType, typename TextType = FText> static TextType GetDisplayValueAsText(EnumType Value)
	{
		return StaticEnum<EnumType>()->GetDisplayNameTextByValue(int64(Value));
	}

private:
	TArray<TPair<FName, int64>> Names;
	TArray<FString> ShortNames;
	const ReflectedTypes::FEnumerator* Enumerators = nullptr;
	uint16 NumEnumerators = 0;
	ECppForm CppForm = ECppForm::Regular;
	bool bIsFlags = false;
	bool bHasOwnMax = false;

	const char* FindMetaData(const TCHAR* Key, int32 Index) const;
	friend class FTypeRegistry;
};

/** Describes a function, or the signature of a dynamic delegate. Its properties are the parameters. */
class COREUOBJECT_API UFunction : public UStruct
{
public:
	using Super = UStruct;
	using ThisClass = UFunction;
	static UClass* StaticClass();

	EFunctionFlags FunctionFlags = FUNC_None;
	uint8 NumParms = 0; // Includes the return value.
	uint16 ParmsSize = 0;
	uint16 ReturnValueOffset = MAX_uint16; // MAX_uint16 if it returns nothing

	bool HasAnyFunctionFlags(EFunctionFlags Flags) const { return (FunctionFlags & Flags) != 0; }
	bool HasAllFunctionFlags(EFunctionFlags Flags) const { return (FunctionFlags & Flags) == Flags; }
	FProperty* GetReturnProperty() const;
	/** Returns the function of a base class that this one overrides. */
	UFunction* GetSuperFunction() const { return SuperFunction; }

	/** Runs the native body, or the one that content has bound. Calls the validation function first if the markup asks for it. */
	void Invoke(UObject* Object, void* Parms) const;
	bool HasBody() const { return NativeBody != nullptr || ContentBody != nullptr; }
	/** Returns whether content implements this function. */
	bool IsContentFunction() const { return ContentBody != nullptr; }

private:
	void (*NativeBody)(UObject* Object, void* Parms) = nullptr;
	bool (*Validate)(UObject* Object, void* Parms) = nullptr;
	UFunction* ContentBody = nullptr; // a static function whose first parameter is the object
	UFunction* SuperFunction = nullptr;
	const ReflectedTypes::FFunction* Table = nullptr;

	void InvokeContentBody(UObject* Object, void* Parms) const;
	friend class FTypeRegistry;
	friend class UClass;
	friend class FContentClassBuilder;
};

/** An interface that a class implements, either natively (at PointerOffset in the object) or only in content. */
struct FImplementedInterface
{
	UClass* Class = nullptr;
	int32 PointerOffset = 0;
	bool bImplementedByK2 = false;
};

/** One element of a replicated property. A static array has one record for each element. */
struct FRepRecord
{
	FProperty* Property;
	int32 Index;
};

/** Describes a class and constructs its objects. */
class COREUOBJECT_API UClass : public UStruct
{
public:
	using Super = UStruct;
	using ThisClass = UClass;
	using ClassConstructorType = void (*)(const FObjectInitializer&);
	using ClassAddReferencedObjectsType = void (*)(UObject*, FReferenceCollector&);
	static UClass* StaticClass();

	ClassConstructorType ClassConstructor = nullptr;
	ClassAddReferencedObjectsType ClassAddReferencedObjects = nullptr;
	EClassFlags ClassFlags = CLASS_None;
	UClass* ClassWithin = nullptr;
	FName ClassConfigName = TEXT("Engine");
	TArray<FImplementedInterface> Interfaces;
	TObjectPtr<UObject> ClassDefaultObject;
	std::atomic<UObject*> FinishedDefaultObject{ nullptr }; // The default object, set only once it has all its values, so that other threads may read it.

	/** The replicated properties, element by element from the base to this class, and the network functions. */
	TArray<FRepRecord> ClassReps;
	TArray<UField*> NetFields;
	int32 FirstOwnedClassRep = 0;
	void SetUpRuntimeReplicationData();

	~UClass() override;
	void FinishDestroy() override;

	UClass* GetSuperClass() const { return static_cast<UClass*>(GetSuperStruct()); }
	const TCHAR* GetPrefixCPP() const override;
	FTopLevelAssetPath GetClassPathName() const { return GetStructPathNameAsAssetPath(); }
	FString GetDescription() const { return GetName(); }

	FORCEINLINE bool HasAnyClassFlags(EClassFlags FlagsToCheck) const { return (ClassFlags & FlagsToCheck) != 0; }
	bool IsNative() const { return HasAnyClassFlags(CLASS_Native); }

	/** Returns the class default object, creating it on first use. */
	FORCEINLINE UObject* GetDefaultObject(bool bCreateIfNeeded = true) const
	{
		UObject* Object = FinishedDefaultObject.load(std::memory_order_acquire);
		return Object || !bCreateIfNeeded ? Object : const_cast<UClass*>(this)->CreateDefaultObject();
	}
	template<class T> T* GetDefaultObject() const { return static_cast<T*>(GetDefaultObject()); }
	FName GetDefaultObjectName() const;
	UObject* GetDefaultSubobjectByName(FName ToFind) const;
	/** Finds, by name, the template of a subobject that content adds to the objects of this class. */
	virtual UObject* FindArchetype(const UClass* ArchetypeClass, FName ArchetypeName) const;

	/** Finds the function of this name in the most derived class that has it. The function's outer is that class. */
	UFunction* FindFunctionByName(FName InName, EIncludeSuperFlag IncludeSuper = EIncludeSuperFlag::IncludeSuper) const;
	/** Returns whether content implements the function. */
	bool IsFunctionImplementedInScript(FName InFunctionName) const;

	bool ImplementsInterface(const UClass* SomeInterface) const;
	static UClass* FindCommonBase(UClass* InClassA, UClass* InClassB);

	/** Returns the name of the class's configuration file, such as "Game". */
	FString GetConfigName() const { return ClassConfigName.ToString(); }

	/** Returns the direct subclasses that are loaded. */
	const TArray<UClass*>& GetSubclasses() const { return Subclasses; }

protected:
	virtual UObject* CreateDefaultObject();

private:
	TMap<FName, UFunction*> FunctionMap; // Includes the functions of bases and interfaces; complete before the class is used.
	TArray<UClass*> Subclasses;
	TArray<FProperty*> ConfigProperties; // Includes those of the base classes.
	TArray<FProperty*> CopiedProperties; // The properties that a new object copies from the default object.
	/** A subobject of the default object that content has changed, with the properties that it changed. */
	struct FChangedPart
	{
		UObject* Template;
		TArray<FProperty*> Properties;
	};
	TArray<FChangedPart> ChangedParts; // Outer subobjects come first.
	std::atomic<std::atomic<uint32>*> NameCounter = nullptr; // last number given to an object that is named after the class
	std::atomic<bool> bCopiedPropertiesKnown = false;
	TFunction<void(UObject*)> ApplyContentDefaults; // Applies the content's values over those of the constructor.

	void FindCopiedProperties();
	void FindContentValues();
	void InheritFunctions(); // Call it after the class's own functions and interfaces were added.
	friend class FTypeRegistry;
	friend class FObjectFactory;
	friend class FObjectInitializer;
	friend class FContentClassBuilder;
	friend class FGarbageCollector;
	friend class UStruct;
};
