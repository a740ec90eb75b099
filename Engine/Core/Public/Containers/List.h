/*
 * Provides two linked lists with different ownership. An element of TLinkedList belongs to the
 * caller and holds the address of the pointer that leads to it, which may be the list's head or
 * the NextLink of its predecessor, so it can be taken out without knowing the list.
 * TDoubleLinkedList deletes its nodes itself and keeps head, tail and size in step; its adding
 * methods end in one InsertNode and its removals in one RemoveNode.
 */
#pragma once

#include "Templates/UnrealTemplate.h"

/** An element of a chain that knows who shows to it, so that it can take itself out. */
template<class ElementType> class TLinkedList : private FNoncopyable
{
public:
	TLinkedList() = default;
	explicit TLinkedList(const ElementType& InElement)
		: Element(InElement)
	{}
	~TLinkedList() { Unlink(); }

	/* Head may be a list's head or the NextLink of an element. Its address is kept, so that
	   pointer must stay in place while this element is linked. */
	void LinkHead(TLinkedList*& Head)
	{
		Unlink();
		PrevLink = &Head;
		NextLink = Head;
		if (NextLink)
			NextLink->PrevLink = &NextLink;
		Head = this;
	}
	void LinkAfter(TLinkedList* After) { LinkHead(After->NextLink); }
	void LinkBefore(TLinkedList* Before) { LinkHead(*Before->PrevLink); }
	void Unlink()
	{
		/* Both neighbours are joined before the fields are cleared: for A, B, C, unlinking B makes
		   A.NextLink point to C and C.PrevLink hold the address of A.NextLink. For an element that
		   is not linked, nothing changes. */
		if (NextLink)
			NextLink->PrevLink = PrevLink;
		if (PrevLink)
			*PrevLink = NextLink;
		NextLink = nullptr;
		PrevLink = nullptr;
	}
	/* PrevLink decides, because NextLink is also null in the last element of a list. */
	bool IsLinked() const { return PrevLink != nullptr; }
	TLinkedList* Next() const { return NextLink; }
	TLinkedList* GetNextLink() const { return NextLink; }
	ElementType& operator*() { return Element; }
	const ElementType& operator*() const { return Element; }
	ElementType* operator->() { return &Element; }

	class TIterator
	{
	public:
		explicit TIterator(TLinkedList* FirstLink)
			: CurrentLink(FirstLink)
		{}
		void Next() { CurrentLink = CurrentLink->NextLink; }
		TIterator& operator++()
		{
			Next();
			return *this;
		}
		explicit operator bool() const { return CurrentLink != nullptr; }
		ElementType& operator*() const { return CurrentLink->Element; }
		ElementType* operator->() const { return &CurrentLink->Element; }
		bool operator==(const TIterator& Other) const = default;

	private:
		TLinkedList* CurrentLink;
	};

private:
	ElementType Element{};
	TLinkedList* NextLink = nullptr;
	TLinkedList** PrevLink = nullptr;
};

/** A chain that owns its nodes and is walked both ways. */
template<class ElementType> class TDoubleLinkedList : private FNoncopyable
{
public:
	class TDoubleLinkedListNode
	{
	public:
		explicit TDoubleLinkedListNode(const ElementType& InValue)
			: Value(InValue)
		{}
		const ElementType& GetValue() const { return Value; }
		ElementType& GetValue() { return Value; }
		TDoubleLinkedListNode* GetNextNode() const { return NextNode; }
		TDoubleLinkedListNode* GetPrevNode() const { return PrevNode; }

	private:
		friend class TDoubleLinkedList;
		ElementType Value;
		TDoubleLinkedListNode* NextNode = nullptr;
		TDoubleLinkedListNode* PrevNode = nullptr;
	};
	using FNode = TDoubleLinkedListNode;

	class TIterator
	{
	public:
		explicit TIterator(FNode* StartingNode)
			: CurrentNode(StartingNode)
		{}
		explicit operator bool() const { return CurrentNode != nullptr; }
		TIterator& operator++()
		{
			CurrentNode = CurrentNode->GetNextNode();
			return *this;
		}
		/* Needs a current node: end() holds null, so it cannot be stepped back to the tail. */
		TIterator& operator--()
		{
			CurrentNode = CurrentNode->GetPrevNode();
			return *this;
		}
		ElementType& operator*() const { return CurrentNode->GetValue(); }
		ElementType* operator->() const { return &CurrentNode->GetValue(); }
		FNode* GetNode() const { return CurrentNode; }
		bool operator==(const TIterator& Other) const = default;

	private:
		FNode* CurrentNode;
	};

	TDoubleLinkedList() = default;
	~TDoubleLinkedList() { Empty(); }

	bool AddHead(const ElementType& InElement) { return AddHead(new FNode(InElement)); }
	bool AddHead(FNode* NewNode) { return InsertNode(NewNode, HeadNode); }
	bool AddTail(const ElementType& InElement) { return AddTail(new FNode(InElement)); }
	bool AddTail(FNode* NewNode) { return InsertNode(NewNode, nullptr); }
	/** Before the given node; behind the last without one. */
	bool InsertNode(const ElementType& InElement, FNode* NodeToInsertBefore = nullptr) { return InsertNode(new FNode(InElement), NodeToInsertBefore); }
	/* Takes over the node, which must not be in a list already. With A and B in the list,
	   inserting X before B sets X.PrevNode to A, then A.NextNode and B.PrevNode to X; where a
	   neighbour is missing, HeadNode or TailNode is set instead. A null node is refused with
	   false. */
	bool InsertNode(FNode* NewNode, FNode* NodeToInsertBefore = nullptr)
	{
		if (!NewNode)
			return false;
		NewNode->NextNode = NodeToInsertBefore;
		NewNode->PrevNode = NodeToInsertBefore ? NodeToInsertBefore->PrevNode : TailNode;
		(NewNode->PrevNode ? NewNode->PrevNode->NextNode : HeadNode) = NewNode;
		(NewNode->NextNode ? NewNode->NextNode->PrevNode : TailNode) = NewNode;
		++ListSize;
		return true;
	}
	void RemoveNode(const ElementType& InElement)
	{
		if (FNode* Node = FindNode(InElement))
			RemoveNode(Node);
	}
	/* Node must belong to this list, since the ends and the size are changed here. Without
	   bDeleteNode the caller becomes the owner of the node. */
	void RemoveNode(FNode* Node, bool bDeleteNode = true)
	{
		if (!Node)
			return;
		(Node->PrevNode ? Node->PrevNode->NextNode : HeadNode) = Node->NextNode;
		(Node->NextNode ? Node->NextNode->PrevNode : TailNode) = Node->PrevNode;
		/* An iterator on this node loses its way from here, so step it before the removal. */
		Node->NextNode = Node->PrevNode = nullptr;
		--ListSize;
		if (bDeleteNode)
			delete Node;
	}
	void Empty()
	{
		/* RemoveNode moves HeadNode on, which ends the loop. */
		while (HeadNode)
			RemoveNode(HeadNode);
	}

	FNode* GetHead() const { return HeadNode; }
	FNode* GetTail() const { return TailNode; }
	FNode* FindNode(const ElementType& InElement) const
	{
		FNode* Node = HeadNode;
		while (Node && !(Node->GetValue() == InElement))
			Node = Node->NextNode;
		return Node;
	}
	bool Contains(const ElementType& InElement) const { return FindNode(InElement) != nullptr; }
	int32 Num() const { return ListSize; }
	bool IsEmpty() const { return ListSize == 0; }

	TIterator begin() const { return TIterator(HeadNode); }
	TIterator end() const { return TIterator(nullptr); }

private:
	FNode* HeadNode = nullptr;
	FNode* TailNode = nullptr;
	int32 ListSize = 0;
};
