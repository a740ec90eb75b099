#pragma once

#include "UObject/Object.h"

enum EPackageFlags : uint32
{
	PKG_None = 0x00000000,
	PKG_NewlyCreated = 0x00000001,
	PKG_ClientOptional = 0x00000002,
	PKG_ServerSideOnly = 0x00000004,
	PKG_CompiledIn = 0x00000010, // holds the types of a library
	PKG_EditorOnly = 0x00000040,
	PKG_ContainsMap = 0x00020000,
	PKG_PlayInEditor = 0x10000000,
};

/** The outermost object of a path. It contains all objects of one file or one library. */
class COREUOBJECT_API UPackage : public UObject
{
public:
	using Super = UObject;
	using ThisClass = UPackage;
	static UClass* StaticClass();

	bool IsDirty() const { return bDirty; }
	void SetDirtyFlag(bool bIsDirty) { bDirty = bIsDirty; }
	bool IsFullyLoaded() const { return bFullyLoaded; }
	void MarkAsFullyLoaded() { bFullyLoaded = true; }

	void SetPackageFlags(uint32 NewFlags) { PackageFlags |= NewFlags; }
	bool HasAnyPackageFlags(uint32 Flags) const { return (PackageFlags & Flags) != 0; }

private:
	uint32 PackageFlags = 0;
	bool bDirty = false;
	bool bFullyLoaded = false;
};
